// Advances the clips of an `Animation`, or the state of an `Animator`, in its place: forward or back, turned round
// where it stands, in loops, and on when the game stands still. `UIMGPlayAnimation` puts one beside its target.
#pragma once

#include <string>

#include "engine/animation/animator.h"
#include "engine/callback.h"
#include "engine/scene/game_object.h"

namespace ui {

enum class Direction { Reverse = -1, Toggle, Forward };
enum class EnableCondition { DoNothing, EnableThenPlay, IgnoreDisabledState };  // for targets that are switched off

// An empty clip name stands for the default clip. Enabled only while it plays.
class UIMGActiveAnimation : public engine::Component {
 public:
  static void Fields(auto& f) {
    f("animator", &UIMGActiveAnimation::m_Animator);
    engine::List<&UIMGActiveAnimation::useUnscaleTime, &UIMGActiveAnimation::disableContinue>(f);
  }

  engine::Ref<engine::Animator> m_Animator;  // used when no animation is set
  bool useUnscaleTime = true;
  bool disableContinue = false;  // switched off and on again, it stands where it stood
  engine::Callback<void()> onFinished;  // once a play, never in loops

  void Play(std::string clipName, Direction playDirection);
  // With a target that is switched off, only `EnableThenPlay` does anything.
  void Play(engine::Animation& anim, std::string clipName, Direction playDirection, EnableCondition enableBeforePlay,
            bool loop);
  void SetAnimation(engine::Animation* anim) { _animation = anim; }
  static bool GetActive(const engine::GameObject* obj) { return obj && obj->ActiveInHierarchy(); }

  // These show the clip's end at once; `Skip` and `SkipAni` in the next frame.
  void Stop();
  void Finish();
  void Skip();
  void ResetAni();
  void SkipAni() { PutStates(true); }
  // To the start or the end of that clip, and no further.
  void ResetStatus(engine::Animation* anim, bool callOnFinish, const std::string& clipName, Direction direction);
  void SkipStatus(engine::Animation* anim, bool callOnFinish, const std::string& clipName, Direction direction);

  // Of a clip that was played by its name.
  void Pause();
  void Resume();  // forward, whatever the direction was
  void SetTime(float time);

  float playbackTime() const;  // of the animator, from 0 to 1
  bool isPlaying() const;

  void OnEnable() override;
  void OnFrame() override;
  void OnPooled() override;

 private:
  engine::AnimationState* Named();
  engine::AnimationState* Default();
  void PutStates(bool atEnd);
  void Sample();
  void AdvanceStates(float seconds);
  bool SomeStateRuns() const;
  void Settle(engine::Animation* anim, bool atEnd, bool callOnFinish, const std::string& clipName, Direction direction);

  engine::Ref<engine::Animation> _animation;
  std::string _clip;
  Direction _lastDirection = Direction::Toggle;  // none yet
  bool _isLoop = false;
  bool _notify = false;  // the end of the play is still to be told
  double _cacheStateTime = 0;
};

}  // namespace ui
