// Sources of particles. Nothing is simulated or drawn: they hold their settings, and know whether they were started.
#pragma once

#include <utility>

#include "engine/graphics/renderer.h"
#include "engine/math.h"

namespace engine {

class ParticleSystem : public Renderer {
 public:
  static void Fields(auto& f) {
    Renderer::Fields(f);
    f("startColor", &ParticleSystem::startColor);
    f("shapeMeshRenderer", &ParticleSystem::shapeMeshRenderer);
  }

  Color startColor{1, 1, 1, 1};
  Ref<MeshRenderer> shapeMeshRenderer;  // on whose mesh the particles come up; null for other shapes

  // What moves them while they live, beside their own speed.
  struct VelocityOverLifetime {
    bool enabled = false, inWorldSpace = false;
    Vector3 velocity;
  } velocityOverLifetime;

  bool IsPlaying() const { return _isPlaying; }
  // One that plays goes on.
  void Play() {
    if (!std::exchange(_isPlaying, true)) ++_starts;
  }
  void Stop() { _isPlaying = false; }
  int Starts() const { return _starts; }

  int PartCount() const override { return 0; }
  void Record(const Camera&, int, CommandBuffer&) override {}

 private:
  bool _isPlaying = false;
  int _starts = 0;
};

// Shows the particle systems below it on a canvas.
class UiParticle : public Component {
 public:
  static void Fields(auto& f) { f("scale3D", &UiParticle::scale3D); }

  Vector3 scale3D{1, 1, 1};

  void Play();
};

}  // namespace engine
