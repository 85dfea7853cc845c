// Animates a character by the states of a configuration, which scripts choose by name:
//
//   animator:SetConfig("g_hero")       -- plays the entry state
//   animator:CrossFade("run", 0.2)
//   animator:SetTrigger("jump")        -- goes where a transition leads that waits for it
//
// Transitions are looked for when a state begins and when a parameter changes, not in every frame. A state's clip is
// loaded when the state is first asked for. Callbacks may use the animator as they like.
#pragma once

#include <deque>
#include <functional>
#include <optional>
#include <string>

#include "animation_fx_sound/animator/playable_animator_condition.h"
#include "animation_fx_sound/animator/playable_animator_res_helper.h"
#include "animation_fx_sound/animator/playable_player.h"

namespace animation_fx_sound {

class PlayableAnimator : public PlayablePlayer {
 public:
  static constexpr int32_t ANY_STATE_CONFIG_HASH = 0;

  static void Fields(auto& f) {
    PlayablePlayer::Fields(f);
    engine::List<&PlayableAnimator::configName, &PlayableAnimator::wrapMode, &PlayableAnimator::useCustomFrame,
                 &PlayableAnimator::customFrame>(f);
  }

  std::string configName;  // loaded by itself when the prefab has one
  engine::ClipWrapMode wrapMode = engine::ClipWrapMode::Default;  // kept for scripts
  bool useCustomFrame = false;  // moves in steps of its own
  float customFrame = 0.067f;

  engine::Callback<void(int32_t hash, const std::string& name)> userAnimationPlayAction;  // a state began
  engine::Callback<void()> onConfigLoadedAction;  // once; one that plays something takes the place of the entry state

  void SetConfig(const std::string& name, const std::string& entryAnimation = {}, bool coverEntry = false);

  // A state is given by its hash or its name; unknown ones are ignored. Times are seconds, `offset` and `exitTime`
  // shares of a clip.
  void Play();
  void Play(int32_t state, float offset = 0);
  void PlayQueued(int32_t state, float offset = 0, float exitTime = 1);
  void CrossFade(int32_t state, float fadeLength, float offset = 0);
  void CrossFadeQueued(int32_t state, float fadeLength, float offset = 0, float exitTime = 1);
  void Blend(int32_t state, float targetWeight, float fadeLength);
  int32_t GetStateHash(std::string_view stateName) const { return _parser ? _parser->GetStateHash(stateName) : 0; }
  void Stop(std::string_view stateName);
  void StopAll(bool cleanup = false);
  // Ends the graph and gives the configuration back, as its end does.
  void Clear();

  void SetTrigger(std::string_view parameter) { SetParameter(parameter, 1); }
  void SetBool(std::string_view parameter, bool value) { SetParameter(parameter, value); }
  void SetInt(std::string_view parameter, int32_t value) { SetParameter(parameter, float(value)); }
  // Whole numbers too.
  void SetFloat(std::string_view parameter, int32_t value) { SetParameter(parameter, float(value)); }

  engine::AnimationClip* GetPlayClip() const;
  float GetPlayNormalizeTime() const;

  engine::Animator* OriginalAnimator();
  engine::AnimatorCullingMode CullingMode();
  void SetCullingMode(engine::AnimatorCullingMode mode);
  bool IsPlaying() const { return playable && playable->IsPlaying(); }
  bool IsReady() const { return _isConfigLoaded && graph; }

  void OnCreate() override;
  void OnEnable() override;
  void OnFrame() override;
  void OnDisable() override;
  void OnPooled() override;
  void OnDestroy() override;

 private:
  using Action = std::function<void(AnimatorPlayable& to, const std::string& state)>;
  struct Request {
    int32_t state;
    Action action;
    bool isLoading = false;
  };

  void Initialize();
  void ReturnConfig();
  void OnConfigLoaded(const std::string& entryAnimation);
  void TellLoaded();
  // Without a mode it plays beside the others.
  void Ask(int32_t state, std::optional<QueueMode> mode, Action action);
  void RunRequests();
  void LoadClip(int32_t state);
  // The last state that is still to begin, or 0: nobody else remembers what is pending.
  int32_t Pending() const;
  void OnStateStart(const std::string& name);
  void PlayNextState();
  void SetParameter(std::string_view parameter, float value);

  PlayableAnimatorResHelper::Parser _parser;
  PlayableAnimatorCondition _condition;
  bool _isConfigLoaded = false, _isLoadUntold = false;
  std::string _coverEntryAnimation;  // in place of the configuration's entry
  int32_t _playingClipHash = 0;      // the state that began last
  std::deque<Request> _requests;     // the first one's clip is being loaded, the others wait behind it
  int32_t _configLoadOrderIndex = 0;
  bool _holdsConfig = false;
  bool _isPooled = false;  // since then nobody has asked for a configuration
  float _tickFrame = 0;
};

}  // namespace animation_fx_sound
