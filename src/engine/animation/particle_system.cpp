#include "engine/animation/particle_system.h"

#include "engine/scene/game_object.h"

namespace engine {

void UiParticle::Play() {
  for (ParticleSystem* particles : Owner().GetComponentsInChildren<ParticleSystem>()) particles->Play();
}

}  // namespace engine
