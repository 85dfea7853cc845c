// The producer of a game's content: turns a folder of scripts, schemas and assets into the bundles that the game loads.
//
//   main.lua, ui/login.lua ...   thirteen script bundles
//   *.proto                      the schema bundle
//   assets/FMOD/*.txt            sound banks, see sound_packer.h
//   assets/...                   a bundle for each other file, see content_packer.h
//   levels.txt                   what players fetch later, see content_levels.h
//   vesk.jar                     the host's own code, as it is
#pragma once

#include <filesystem>
#include <optional>
#include <stdexcept>

#include "app/xor_code.h"

namespace app {

// What is wrong with the game folder, in words for its author.
class PackError : public std::runtime_error {
 public:
  using std::runtime_error::runtime_error;
};

struct PackOptions {
  std::optional<XorCode> scramble;  // of scripts and schemas
  std::filesystem::path screens;    // what the boot shows, where the game has none of its own
};

// Throws PackError.
void PackGame(const std::filesystem::path& game, const std::filesystem::path& package, const PackOptions& options = {});

}  // namespace app
