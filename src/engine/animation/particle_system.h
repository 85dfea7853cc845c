// A source of particles. Nothing is simulated: it holds its settings.
#pragma once

#include "engine/component.h"
#include "engine/graphics/renderer.h"
#include "engine/math.h"

namespace engine {

class ParticleSystem : public Component {
 public:
  static void Fields(auto& f) { 
    f("startColor", &ParticleSystem::startColor);
    f("shapeMeshRenderer", &ParticleSystem::shapeMeshRenderer);
  }

  Color startColor{1, 1, 1, 1};
  Ref<MeshRenderer> shapeMeshRenderer;  // the mesh out of which they come, if any
};

}  // namespace engine
