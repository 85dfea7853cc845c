#include "animation_fx_sound/animator/animation_helpers.h"

#include "engine/scene/game_object.h"

namespace animation_fx_sound {

void AnimationHelper::OnCreate() { _ani = Owner().GetComponent<engine::Animation>(); }

void AnimatorStateListener::SetChangeCallback(engine::Animator& watched, Changed callback) {
  animator = &watched;
  _onChangedState = std::move(callback);
  _currentStateHash = watched.StateHash();
}

void AnimatorStateListener::OnStart() {
  if (animator) _currentStateHash = animator->StateHash();
}

void AnimatorStateListener::OnFrame() {
  if (!animator || animator->StateHash() == _currentStateHash) return;
  _currentStateHash = animator->StateHash();
  _onChangedState(_currentStateHash);
}

void SkeletonPlayOnActive::OnCreate() {
  _skeletonAnimation = Owner().GetComponentInChildren<engine::SkeletonAnimation>();
}

void SkeletonPlayOnActive::OnEnable() {
  if (_skeletonAnimation) _skeletonAnimation->SetAnimation(0, aniName, false);
}

void SkeletonPlayOnActive::OnDisable() {
  if (_skeletonAnimation) _skeletonAnimation->ClearTrack(0);
}

}  // namespace animation_fx_sound
