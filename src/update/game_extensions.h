// Ends the game, or begins it anew from the boot.
#pragma once

#include <string_view>

namespace update {

class GameExtensions {
 public:
  // The application object does the work: it hears the message that its host object is sent.
  static void ResetToDriver();
  static void CloseGame();

  // For the editor's windows.
  static void DisplayProgressBar(std::string_view /*title*/, std::string_view /*info*/, float /*progress*/) {}
  static void ClearProgressBar() {}
};

}  // namespace update
