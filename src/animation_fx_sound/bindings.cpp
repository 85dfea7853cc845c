#include "animation_fx_sound/bindings.h"

#include "animation_fx_sound/animator/playable_animation.h"
#include "animation_fx_sound/animator/playable_animator.h"
#include "engine/scene/component_type.h"

namespace animation_fx_sound {

void RegisterComponents() {
  using engine::ComponentType;
  ComponentType::Register<PlayableAnimation>("PlayableAnimatorNS.PlayableAnimation");
  ComponentType::Register<PlayableAnimator>("PlayableAnimatorNS.PlayableAnimator");
}

void BindAnimationFxSound(lua::Registry& registry) {
  RegisterComponents();
  BindAnimator(registry);
}

}  // namespace animation_fx_sound
