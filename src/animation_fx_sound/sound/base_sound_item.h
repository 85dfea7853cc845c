// One sound under an id of a channel: its volumes, a fade-out, and the script's status table. What really plays is the
// business of the kinds below, which override the hooks; a plain item is silent. `SoundManager` owns the items.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "engine/callback.h"
#include "engine/math.h"
#include "lua/value.h"

namespace animation_fx_sound {

enum class AUDIO_CHANNEL : int32_t { MUSIC, SOUND, UI, STORY, ENVIRONMENT, MAX_CHANNEL };
enum class SoundItemType : int32_t { Default, FMOD, WX, EngineAudio, KS };

class BaseSoundItem {
 public:
  static constexpr const char* IsFinishedLuaTbKey = "is_finished";
  static constexpr const char* SoundUIDLuaTbKey = "uid";

  using Callback = engine::Callback<void()>;

  explicit BaseSoundItem(SoundItemType type = SoundItemType::Default)
      : ItemType(type), UseFMOD(type == SoundItemType::FMOD) {}
  virtual ~BaseSoundItem() = default;

  const SoundItemType ItemType;
  const bool UseFMOD;
  AUDIO_CHANNEL channel = AUDIO_CHANNEL::MUSIC;
  bool IsHold = false;     // kept when it has stopped, to be played again
  bool IsStopped = false;
  bool Loading = false;    // its bank isn't there yet
  float TypeVolume = 0;    // the channel's
  float Volume = 0;        // its own

  int32_t Key() const { return _key; }
  void SetKey(int32_t key);

  // Both forget a fade, and tell the table that the sound isn't finished. What is played by its name or replayed is
  // heard, though it was paused.
  void Start(lua::Table soundStatus = {}, bool replayFlag = false);
  void Start(const std::string& fileName, const std::string& fileExtension, lua::Table soundStatus);
  void Replay() { Start(_soundStatus, true); }
  void Stop(bool setIsFinished = true);
  // Its channel is switched off, and on again: what was heard then goes on. Meanwhile a hold item stands still, and
  // others run on unheard. Who waits for the end of a fade is told.
  void Silence();
  void EndSilence();
  // The end: it isn't used again.
  void Release();
  // A fade runs on meanwhile. What has faded away before is heard again afterwards.
  void Pause(bool paused);
  // The application isn't seen: whatever scripts have paused stays so when it is back.
  void Suspend(bool suspended);
  bool IsPaused() const { return _isPaused || _isSuspended; }
  void SetVolume(float volume);
  void SetTypeVolume(float volume);
  void UpdateRealVolume();

  // Silent after that time. The sound plays on, and its volume is the old one when somebody sets it the next time. One
  // that isn't heard yet won't be later.
  void StartVolFadeOut(float duringTime = 1, Callback callback = {});
  void StopVolFadeOut();
  void UpdateVolFadeStatus(float deltaTime);
  // Somebody may wait for its end.
  bool IsFading() const { return _volFading || NeedToTriggerVolCallback(); }
  // A fade has ended, but nobody has been told yet.
  bool NeedToTriggerVolCallback() const { return bool(_delayToTriggerVolFadeCallback); }
  void TriggerVolFinishCallback() { std::exchange(_delayToTriggerVolFadeCallback, {})(); }

  virtual bool IsPlaying() const { return false; }
  virtual bool IsValid() const { return false; }
  virtual void ClearProc() {}
  virtual void StartProc(bool /*replayFlag*/) {}
  virtual void StartProc(const std::string& /*fileName*/, const std::string& /*fileExtension*/) {}
  virtual void SetParamsProc(float /*volume*/, std::optional<engine::Vector3> /*position*/, bool /*isPitch*/) {}
  virtual void SetParameterByNameProc(const std::string& /*name*/, float /*value*/) {}
  virtual void StopProc() {}
  virtual void ReleaseProc() {}
  virtual void SetVolumeProc(float /*volume*/) {}
  virtual void PauseProc(bool /*paused*/) {}

 private:
  void Begin(lua::Table soundStatus);
  template <class T> void UpdateSoundStatus(const char* statusKey, T targetStatus) const;

  int32_t _key = 0;
  lua::Table _soundStatus;
  bool _isPaused = false, _isSuspended = false, _isSilenced = false;
  float _volFadeDuringTime = 0, _volFadeTimer = 0, _volFadeRate = 1, _realVolume = 0;
  bool _volFading = false;
  Callback _onVolFadeFinish, _delayToTriggerVolFadeCallback;
};

}  // namespace animation_fx_sound
