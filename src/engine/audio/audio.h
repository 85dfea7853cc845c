// Sound without a loudspeaker: banks are opened from files and counted, events play as long as they are, and listeners
// stand in the scene. Time is the clock's unscaled time, and nothing runs in a frame. A part of the player:
//
//   auto& audio = Part<Audio>();
//   audio.LoadBank("race", "res/FMOD/race.bank");
//   SoundInstance horn = audio.Create("event:/race/horn");
//   horn.Start();                                    // `IsStopped` by itself when it has ended
#pragma once

#include <filesystem>
#include <map>
#include <memory>
#include <string>
#include <string_view>

#include "engine/audio/sound_bank.h"
#include "engine/math.h"

namespace engine {

struct SoundPlace {
  Vector3 position, velocity, forward{0, 0, 1}, up{0, 1, 0};
  friend bool operator==(const SoundPlace&, const SoundPlace&) = default;
};

// One event that can be played. Invalid when made empty, and from the moment when its bank is unloaded: then it is
// stopped, and calls do nothing.
class SoundInstance {
 public:
  SoundInstance() = default;
  explicit SoundInstance(std::weak_ptr<const SoundEvent> event) : _event(std::move(event)) {}

  bool IsValid() const { return !_event.expired(); }
  // From its beginning, also while it plays.
  void Start();
  void Stop() { _isStarted = false; }
  // Never ends by itself while it is paused.
  bool IsStopped() const;
  void SetPaused(bool paused);
  bool IsPaused() const { return _isPaused; }
  void SetPitch(float pitch);  // 2 plays it in half the time
  float Pitch() const { return _pitch; }
  double Position() const;  // in seconds

  float volume = 1;
  SoundPlace place;
  std::map<std::string, float, std::less<>> parameters;

 private:
  // Time passes differently from now on.
  void Hold();

  std::weak_ptr<const SoundEvent> _event;
  bool _isStarted = false, _isPaused = false;
  float _pitch = 1;
  double _position = 0, _since = 0;  // where it was at that time
};

class Audio {
 public:
  // Counts one use. A bank that is open already isn't read again. False, and an error line, for what can't be read.
  bool LoadBank(const std::string& name, const std::filesystem::path& file);
  // Gives one use back; with the last one the bank goes.
  void UnloadBank(std::string_view name);
  bool HasBank(std::string_view name) const { return _banks.contains(name); }

  // Invalid, with an error line, when no open bank has the event.
  SoundInstance Create(std::string_view event) const;

  std::map<int, SoundPlace> listeners;

 private:
  struct Bank {
    std::shared_ptr<const SoundEvents> events;
    int uses = 0;
  };
  std::map<std::string, Bank, std::less<>> _banks;
};

}  // namespace engine
