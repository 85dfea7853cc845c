#include "animation_fx_sound/animator/animation_helpers.h"

#include "engine/scene/game_object.h"

namespace animation_fx_sound {

void AnimationHelper::OnCreate() { ani = Owner().GetComponent<engine::Animation>(); }

void AnimatorStateListener::SetChangeCallback(engine::Animator& watched, Changed callback) {
  animator = &watched;
  OnChangedState = std::move(callback);
  currentStateHash = watched.StateHash();
}

void AnimatorStateListener::OnStart() {
  if (animator) currentStateHash = animator->StateHash();
}

void AnimatorStateListener::OnFrame() {
  if (!animator || animator->StateHash() == currentStateHash) return;
  currentStateHash = animator->StateHash();
  OnChangedState(currentStateHash);
}

void SkeletonPlayOnActive::OnCreate() {
  skeletonAnimation = Owner().GetComponentInChildren<engine::SkeletonAnimation>();
}

void SkeletonPlayOnActive::OnEnable() {
  if (skeletonAnimation) skeletonAnimation->SetAnimation(0, aniName, false);
}

void SkeletonPlayOnActive::OnDisable() {
  if (skeletonAnimation) skeletonAnimation->ClearTrack(0);
}

}  // namespace animation_fx_sound
