// The producer of a game's content: turns a folder of scripts, schemas and assets into the bundles that the game loads.
//
//   main.lua, ui/login.lua ...   thirteen script bundles
//   *.proto                      the schema bundle
//   assets/...                   a bundle for each file, see content_packer.h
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

// Scrambled when a key is given. Throws PackError.
void PackGame(const std::filesystem::path& game, const std::filesystem::path& package,
              const std::optional<XorCode>& scramble = {});

}  // namespace app
