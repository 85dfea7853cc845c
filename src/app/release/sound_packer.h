// Turns the folder "assets/FMOD" of a game into sound banks: `PackGame` calls it. Each text file there is a bank, with
// a line for each event, see engine/audio/sound_bank.h. Banks are plain files, "FMOD/NAME.bank", which the audio engine
// opens by itself.
#pragma once

#include <filesystem>
#include <string>

namespace app {

inline constexpr const char* SoundFolder = "FMOD";
// By it the scripts' side of the system finds the bank of an event.
inline constexpr const char* SoundMapScript = "auto_gen/package_include/other/FMODEventMapData.lua";

// Gives the text of that script. Throws PackError.
std::string PackSounds(const std::filesystem::path& folder, const std::filesystem::path& package);

}  // namespace app
