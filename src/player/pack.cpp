// pack GAME PACKAGE [KEY]: writes the bundles of a game folder, scrambled when a key file is given.
#include <iostream>

#include "app/game_packer.h"
#include "engine/file_io.h"
#include "engine/player.h"

int main(int count, char** arguments) {
  if (count < 3 || count > 4) {
    std::cerr << "usage: pack GAME PACKAGE [KEY]\n";
    return 2;
  }
  try {
    std::optional<app::XorCode> key;
    if (count == 4) {
      const auto file = engine::ReadFile(arguments[3]);
      key = file ? app::XorCode::FromBytes(*file) : std::nullopt;
      if (!key) throw app::PackError(std::string(arguments[3]) + " is no key file");
    }
    engine::Player player;
    app::PackGame(arguments[1], arguments[2], key);
    return 0;
  } catch (const std::exception& error) {
    std::cerr << error.what() << "\n";
    return 1;
  }
}
