#include "ui/motion/uimg_active_animation.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/console.h"
#include "engine/player.h"

namespace ui {

using namespace engine;

AnimationState* UIMGActiveAnimation::Named() {
  return m_Animation && !m_Clip.empty() ? m_Animation->Find(m_Clip) : nullptr;
}

AnimationState* UIMGActiveAnimation::Default() {
  return m_Animation && m_Animation->clip ? m_Animation->Find(m_Animation->clip->Name()) : nullptr;
}

void UIMGActiveAnimation::Sample() {
  if (m_Animation) m_Animation->Sample();
}

void UIMGActiveAnimation::OnEnable() {
  if (!disableContinue || !m_Animation) return;
  m_Animation->Play();
  if (AnimationState* state = Default()) state->time = cacheStateTime;
  Sample();
}

void UIMGActiveAnimation::Play(std::string clipName, Direction playDirection) {
  if (playDirection == Direction::Toggle)
    playDirection = m_LastDirection == Direction::Forward ? Direction::Reverse : Direction::Forward;
  const bool forward = playDirection == Direction::Forward;
  if (Animation* const animation = m_Animation.Get()) {
    SetEnabled(true);  // this may show a moment, whose scripts may destroy the animation
    animation->SetEnabled(false);
    if (clipName.empty() ? !animation->IsPlaying() : !animation->IsPlaying(clipName)) animation->Play(clipName);
    for (AnimationState& state : animation->States()) {
      if (!clipName.empty() && state.name != clipName) continue;
      state.speed = std::abs(state.speed) * float(playDirection);
      const float length = state.Length();
      if (forward && state.time == length) state.time = 0;
      else if (!forward && state.time == 0) state.time = length;
    }
  } else if (!m_Animator) {
    return;
  } else if (Enabled() && isPlaying() && m_Clip == clipName) {
    m_LastDirection = playDirection;
    return;
  } else {
    SetEnabled(true);
    m_Animator->SetEnabled(false);  // or both would advance it
    m_Animator->Play(clipName, forward ? 0 : 1);
  }
  m_Clip = std::move(clipName);
  m_LastDirection = playDirection;
  m_Notify = true;
  Sample();
}

void UIMGActiveAnimation::Play(Animation& anim, std::string clipName, Direction playDirection,
                               EnableCondition enableBeforePlay, bool loop) {
  if (!GetActive(&anim.Owner())) {
    if (enableBeforePlay != EnableCondition::EnableThenPlay) return;
    anim.Owner().SetActive(true);
  }
  SetAnimation(&anim);
  m_isLoop = loop;
  Play(std::move(clipName), playDirection);
}

void UIMGActiveAnimation::PutStates(bool atEnd) {
  if (!m_Animation || m_LastDirection == Direction::Toggle) return;
  const bool atLength = atEnd == (m_LastDirection == Direction::Forward);
  for (AnimationState& state : m_Animation->States()) state.time = atLength ? state.Length() : 0;
}

void UIMGActiveAnimation::Finish() {
  if (m_Animation) {
    PutStates(true);
    Sample();
  } else if (m_Animator) {
    m_Animator->Play(m_Clip, m_LastDirection == Direction::Forward ? 1 : 0);
  }
}

void UIMGActiveAnimation::Stop() {
  Finish();
  m_isLoop = false;
  if (m_Animation) m_Animation->Stop();
}

void UIMGActiveAnimation::Skip() {
  if (AnimationState* state = m_Clip.empty() ? Default() : Named(); state && m_LastDirection != Direction::Toggle)
    state->time = m_LastDirection == Direction::Forward ? state->Length() : 0;
}

void UIMGActiveAnimation::ResetAni() {
  PutStates(false);
  Sample();
}

void UIMGActiveAnimation::ResetStatus(Animation* anim, bool callOnFinish, const std::string& clipName,
                                      Direction direction) {
  Settle(anim, false, callOnFinish, clipName, direction);
}

void UIMGActiveAnimation::SkipStatus(Animation* anim, bool callOnFinish, const std::string& clipName,
                                     Direction direction) {
  Settle(anim, true, callOnFinish, clipName, direction);
}

void UIMGActiveAnimation::Settle(Animation* anim, bool atEnd, bool callOnFinish, const std::string& clipName,
                                 Direction direction) {
  SetAnimation(anim);
  if (!m_Animation) return;
  m_LastDirection = direction;
  Play(clipName.empty() ? m_Clip : clipName, direction);
  PutStates(atEnd);
  Sample();
  m_isLoop = m_Notify = false;
  if (m_Animation) m_Animation->Stop();
  if (callOnFinish) Console::Guard(onFinished);
}

void UIMGActiveAnimation::Pause() {
  if (AnimationState* state = Named()) state->speed = 0;
}

void UIMGActiveAnimation::Resume() {
  if (AnimationState* state = Named()) state->speed = 1;
}

void UIMGActiveAnimation::SetTime(float time) {
  if (AnimationState* state = Named()) state->time = time;
}

float UIMGActiveAnimation::playbackTime() const {
  return m_Animator ? std::clamp(m_Animator->NormalizedTime(), 0.0f, 1.0f) : 0;
}

bool UIMGActiveAnimation::isPlaying() const {
  if (!m_Animation) return m_Animator && playbackTime() != (m_LastDirection == Direction::Reverse ? 0 : 1);
  return std::ranges::any_of(m_Animation->States(), [&](const AnimationState& state) {
    if (!state.enabled) return false;
    if (m_LastDirection == Direction::Toggle) return true;
    return m_LastDirection == Direction::Reverse ? state.time > 0 : state.time < state.Length();
  });
}

void UIMGActiveAnimation::AdvanceStates(float seconds) {
  for (AnimationState& state : m_Animation->States()) {
    if (!state.enabled) continue;
    state.time += seconds * state.speed;
    state.time = state.speed < 0 ? std::max(0.0f, state.time) : std::min(state.Length(), state.time);
  }
}

bool UIMGActiveAnimation::SomeStateRuns() const {
  return m_Animation && std::ranges::any_of(m_Animation->States(), [](const AnimationState& state) {
    if (!state.enabled || state.speed == 0) return state.enabled;  // a pause is no end, wherever the clip stands
    return state.speed < 0 ? state.time > 0 : state.time < state.Length();
  });
}

void UIMGActiveAnimation::OnFrame() {
  const Clock& clock = Player::Current().clock;
  const float seconds = useUnscaleTime ? clock.UnscaledDeltaTime() : clock.DeltaTime();
  if (seconds == 0) return;
  if (m_Animation) {
    AdvanceStates(seconds);
    if (const AnimationState* state = disableContinue ? Default() : nullptr) cacheStateTime = state->time;
    Sample();
    if (SomeStateRuns()) return;  // also when what the last moment has shown began the next play
  } else if (m_Animator) {
    m_Animator->Update(m_LastDirection == Direction::Reverse ? -seconds : seconds);
    if (isPlaying()) return;
  }
  SetEnabled(false);
  if (!m_Animation && !m_Animator) return;
  if (m_isLoop) Play(m_Clip, m_LastDirection);
  else if (std::exchange(m_Notify, false)) onFinished();
}

}  // namespace ui
