#include "engine/animation/particle_system.h"

#include "engine/game_object.h"

namespace engine {

void UiParticle::Play() {
  for (ParticleSystem* particles : Owner().GetComponentsInChildren<ParticleSystem>()) particles->Play();
}

}  // namespace engine
