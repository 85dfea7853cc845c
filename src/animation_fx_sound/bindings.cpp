#include "animation_fx_sound/bindings.h"

#include "animation_fx_sound/animator/animation_helpers.h"
#include "animation_fx_sound/animator/playable_animation.h"
#include "animation_fx_sound/animator/playable_animator.h"
#include "animation_fx_sound/bones/custom_avatar.h"
#include "animation_fx_sound/bones/flexchain.h"
#include "animation_fx_sound/bones/shell_instance_controller.h"
#include "animation_fx_sound/effects/frame_players.h"
#include "animation_fx_sound/effects/line_laser.h"
#include "animation_fx_sound/effects/model_binded_effect.h"
#include "animation_fx_sound/effects/render_effects.h"
#include "animation_fx_sound/timeline/timeline_control.h"
#include "engine/scene/component_type.h"

namespace animation_fx_sound {

void RegisterComponents() {
  using engine::ComponentType;
  ComponentType::Register<AniAllPlay>("AniAllPlay");
  ComponentType::Register<AnimationHelper>("AnimationHelper");
  ComponentType::Register<AnimatorStateListener>("AnimatorStateListener");
  ComponentType::Register<FlexchainColliderV2>("FlexchainColliderV2");
  ComponentType::Register<FlexchainPlaneColliderV2>("FlexchainPlaneColliderV2");
  ComponentType::Register<FlexchainV2>("FlexchainV2");
  ComponentType::Register<FrameDriver>("FrameDriver");
  ComponentType::Register<FramePlayer_SequenceTex>("FramePlayer_SequenceTex");
  ComponentType::Register<FramePlayer_Sprite>("FramePlayer_Sprite");
  ComponentType::Register<IndirDiffLight>("IndirDiffLight");
  ComponentType::Register<LineLaser>("LineLaser");
  ComponentType::Register<LiquidVolumeBox>("LiquidVolumeBox");
  ComponentType::Register<MainSkeleton>("Plugins.Extend.CustomAvatar.MainSkeleton");
  ComponentType::Register<ModelBindedEffect>("ModelBindedEffect");
  ComponentType::Register<PlayableAnimation>("PlayableAnimatorNS.PlayableAnimation");
  ComponentType::Register<PlayableAnimator>("PlayableAnimatorNS.PlayableAnimator");
  ComponentType::Register<RectMaskEx>("RectMaskEx");
  ComponentType::Register<ShellInstanceController>("ShellInstanceController");
  ComponentType::Register<SimpleAnimate>("Game.Extend.Effect.SimpleAnimate");
  ComponentType::Register<SkeletonPlayOnActive>("SkeletonPlayOnActive");
  ComponentType::Register<SMRBindBone>("SMRBindBone");
  ComponentType::Register<TimelineControl>("TimelineControl");
  engine::Assets::Register<ModelEffectDatas>();
  engine::Assets::Register<SceneSHAsset>();
}

void BindAnimationFxSound(lua::Registry& registry) {
  RegisterComponents();
  BindAnimator(registry);
  BindBones(registry);
  BindEffects(registry);
  BindSound(registry);
  BindTimeline(registry);
}

}  // namespace animation_fx_sound
