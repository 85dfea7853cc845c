#include "engine/animation/animator.h"

#include <algorithm>
#include <cmath>

#include "engine/player.h"

namespace engine {

void Animator::OnAnimate() { Update(Player::Current().clock.DeltaTime()); }

bool Animator::Play(std::string_view state, float normalizedTime) {
  const auto found = std::ranges::find(states, state, &AnimatorState::name);
  if (found == states.end()) return false;
  _state = size_t(found - states.begin());
  _normalizedTime = normalizedTime;
  return true;
}

void Animator::Update(float seconds) {
  const Ref<AnimationClip> clip = _state < states.size() ? states[_state].clip : nullptr;
  if (!clip) return;
  const float length = clip->Length();
  _normalizedTime = length > 0 ? _normalizedTime + seconds / length : seconds < 0 ? 0.0f : 1.0f;
  const float share =
      clip->wrapMode == ClipWrapMode::Loop ? _normalizedTime - std::floor(_normalizedTime) : _normalizedTime;
  clip->Sample(Owner(), share * length);
}

}  // namespace engine
