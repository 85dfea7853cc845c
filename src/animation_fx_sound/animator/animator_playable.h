// Plays named clips: a cut to one, cross-fades, weights of several at once, and a queue whose entries begin when what
// plays nears its end. `PlayableAnimator` and `PlayableAnimation` each have one in their graph; it knows nothing of
// parameters and transitions.
//
// Each state has an input of a mixer. Once a frame, before the graph moves on, the queue, the weights and the ends of
// clips are looked after, so the times that count there are those of the frame before.
#pragma once

#include <deque>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/animation/playable_graph.h"
#include "engine/callback.h"

namespace animation_fx_sound {

enum class QueueMode : int32_t { CompleteOthers = 0, PlayNow = 2 };

class AnimatorPlayable : public engine::ScriptPlayable {
 public:
  engine::Callback<void()> onDone;                           // nothing plays any more
  engine::Callback<void(const std::string& name)> onPlayClip;  // a state began

  // These answer false for a name that it doesn't have, with an error line, and where they do nothing. `offset` is a
  // share of the clip, times are seconds.
  bool AddClip(const engine::AnimationClip& clip, const std::string& name);  // false while it has one of that name
  bool Play(std::string_view name, float offset = 0);
  bool PlayQueued(std::string_view name, float offset, QueueMode queueMode, float normalizedExitTime = 1);
  bool Crossfade(std::string_view name, float time, float offset = 0);
  bool CrossfadeQueued(std::string_view name, float time, float offset, QueueMode queueMode,
                       float normalizedExitTime = 1);
  bool Blend(std::string_view name, float targetWeight, float time);
  // What waits in the queue doesn't begin any more, either. `cleanup` removes the states too.
  bool Stop(std::string_view name);
  bool StopAll(bool cleanup = false);

  // Clips may be destroyed, by a restart of the game for one.
  bool HasClip(std::string_view name) const;
  bool IsPlaying() const;
  bool IsQueueEmpty() const { return _stateQueue.empty(); }
  // The last of what is still to begin. Empty when nothing is, or when all waits for the end of a loop.
  std::string Pending() const;
  // It loops, and is all that will be left: who asks for it once more has it already.
  bool GoesOn(std::string_view name) const;
  // Of the state that began last.
  engine::AnimationClip* GetPlayingStateClip() const;
  float GetPlayingStateNormalizeTime() const;  // runs on in loops

  void OnGraphStop() override;
  void OnPlayableCreate() override;
  void PrepareFrame(float seconds) override;

 private:
  struct StateInfo {
    std::string m_StateName;
    engine::Ref<engine::AnimationClip> m_Clip;
    engine::Ref<engine::ClipPlayable> m_Playable;
    engine::ClipWrapMode m_WrapMode;
    bool m_Enabled = false, m_EnabledDirty = false;  // changed since the last frame
    float m_Weight = 0, m_TargetWeight = 0, m_FadeSpeed = 0;
    bool m_Fading = false, m_WeightDirty = false;

    float Length() const { return m_Clip ? m_Clip->Length() : 0; }
    void Enable(bool enable);
    void SetTime(double time);
    void ForceWeight(float weight);
    void FadeTo(float weight, float time);
    bool HasEnded() const;
  };
  struct QueuedState {
    int index;
    float fadeTime, normalizedExitTime, offset;
  };
  // What plays, as long as none of it loops: else both are infinite.
  struct Remains {
    float time = -1, length = -1;
  };

  StateInfo* At(int index);
  const StateInfo* At(int index) const { return const_cast<AnimatorPlayable*>(this)->At(index); }
  int Count() const { return int(_states.size()); }
  int Find(std::string_view name) const;  // -1 without one
  int Find(std::string_view name, std::string_view verb) const;
  Remains LongestRemains() const;
  std::deque<QueuedState>::const_iterator NextQueued(const Remains& longest) const;

  void CutTo(int index, float offset, bool clearQueue);
  bool FadeTo(int index, float time, float offset, bool clearQueue);
  bool Enqueue(int index, float fadeTime, float offset, float normalizedExitTime);
  void StopState(int index, bool cleanup = false);
  void Dequeue(int index);
  void Announce(int index);
  void CheckDone();
  void UpdateQueue();
  void UpdateState(int index, float seconds);
  void UpdateMixer();

  std::vector<std::optional<StateInfo>> _states;  // each at its input of the mixer; places of removed ones are empty
  std::deque<QueuedState> _stateQueue;            // of states that are there
  int _playingStateIndex = -1;
  engine::Ref<engine::MixerPlayable> _mixer;
};

}  // namespace animation_fx_sound
