#include "animation_fx_sound/bindings.h"

#include "animation_fx_sound/animator/playable_animation.h"
#include "animation_fx_sound/animator/playable_animator.h"
#include "animation_fx_sound/bones/custom_avatar.h"
#include "animation_fx_sound/bones/flexchain.h"
#include "animation_fx_sound/bones/shell_instance_controller.h"
#include "engine/scene/component_type.h"

namespace animation_fx_sound {

void RegisterComponents() {
  using engine::ComponentType;
  ComponentType::Register<AniAllPlay>("AniAllPlay");
  ComponentType::Register<FlexchainColliderV2>("FlexchainColliderV2");
  ComponentType::Register<FlexchainPlaneColliderV2>("FlexchainPlaneColliderV2");
  ComponentType::Register<FlexchainV2>("FlexchainV2");
  ComponentType::Register<MainSkeleton>("Plugins.Extend.CustomAvatar.MainSkeleton");
  ComponentType::Register<PlayableAnimation>("PlayableAnimatorNS.PlayableAnimation");
  ComponentType::Register<PlayableAnimator>("PlayableAnimatorNS.PlayableAnimator");
  ComponentType::Register<ShellInstanceController>("ShellInstanceController");
  ComponentType::Register<SMRBindBone>("SMRBindBone");
}

void BindAnimationFxSound(lua::Registry& registry) {
  RegisterComponents();
  BindAnimator(registry);
  BindBones(registry);
  BindSound(registry);
}

}  // namespace animation_fx_sound
