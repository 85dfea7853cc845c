// A source of particles. Nothing is simulated: it holds its settings.
#pragma once

#include "engine/component.h"
#include "engine/math.h"

namespace engine {

class ParticleSystem : public Component {
 public:
  static void Fields(auto& f) { f("startColor", &ParticleSystem::startColor); }

  Color startColor{1, 1, 1, 1};
};

}  // namespace engine
