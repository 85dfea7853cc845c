// Tells scripts where the characters and lines of a text are, for cursors, highlights and what else stands beside text.
// It answers for what the text's generator has laid out last: the text as shown, or what `PopulateText` was given.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "engine/ui/text.h"

namespace ui {

struct TextTool {
  // The text goes on showing what it shows.
  static void PopulateText(engine::Text& t, std::string_view content);

  // In units of the text. 0 for a character that isn't there.
  static engine::Vector2 GetCharPos(engine::Text& t, int32_t charIndex);
  static float GetCharWidth(engine::Text& t, int32_t charIndex);

  // One entry a line: the index of its first character; height and upper end in pixels.
  static std::vector<int32_t> GetLineStartIndex(engine::Text& t);
  static std::vector<int32_t> GetLineHeight(engine::Text& t);
  static std::vector<float> GetLineTopY(engine::Text& t);
};

}  // namespace ui
