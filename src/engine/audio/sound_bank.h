// A bank tells of sound events how long they are: all that a player without a loudspeaker needs. It is a text, a line
// an event, behind a first line that tells it from other files:
//
//   event:/race/horn 2.5
//   event:/race/music 60 loop
#pragma once

#include <map>
#include <string>
#include <string_view>

namespace engine {

struct SoundEvent {
  float length = 0;  // seconds
  bool isLooping = false;
};

using SoundEvents = std::map<std::string, SoundEvent, std::less<>>;

// The lines alone. Throws std::invalid_argument, "3: what is wrong there".
SoundEvents ParseSoundEvents(const std::string& lines);

inline constexpr std::string_view SoundBankMark = "sound bank 1\n";
// Throws for what is no bank.
SoundEvents ReadSoundBank(std::string_view bytes);

}  // namespace engine
