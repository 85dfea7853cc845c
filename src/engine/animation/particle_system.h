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
    List<&ParticleSystem::startColor, &ParticleSystem::shapeMeshRenderer, &ParticleSystem::duration,
         &ParticleSystem::startLifetime, &ParticleSystem::simulationSpeed>(f);
  }

  Color startColor{1, 1, 1, 1};
  Ref<MeshRenderer> shapeMeshRenderer;  // on whose mesh the particles come up; null for other shapes
  float duration = 5;       // seconds in which particles come up
  float startLifetime = 5;  // how long one lives at most
  float simulationSpeed = 1;

  // What moves them while they live, beside their own speed.
  struct VelocityOverLifetime {
    bool enabled = false, inWorldSpace = false;
    Vector3 velocity;
  } velocityOverLifetime;

  // What played when it was hidden begins anew.
  void OnShown() override {
    if (std::exchange(_isPlaying, false)) Play();
  }

  bool IsPlaying() const { return _isPlaying; }
  // One that plays goes on.
  void Play();
  // Particles that are there live on.
  void Stop() { _isPlaying = false; }
  // Takes all particles away; one that plays goes on.
  void Clear() { ++_clears; }
  // Brings it, still, to what it looks like that long after its start.
  void Simulate(float seconds);

  int Starts() const { return _starts; }
  // Counted over all systems: the one that was started later has the greater number.
  int StartOrder() const { return _startOrder; }
  int Clears() const { return _clears; }
  float SimulatedTime() const { return _simulatedTime; }  // of the last `Simulate`

  int PartCount() const override { return 0; }
  void Record(const Camera&, int, CommandBuffer&) override {}

 private:
  bool _isPlaying = false;
  int _starts = 0, _startOrder = 0, _clears = 0;
  float _simulatedTime = 0;
};

// Shows the particle systems below it on a canvas.
class UiParticle : public Component {
 public:
  static void Fields(auto& f) { List<&UiParticle::scale3D>(f); }

  Vector3 scale3D{1, 1, 1};

  void Play();
};

}  // namespace engine
