// The tags that texts may hold: <b>, <i>, <size=20>, <color=#ff0000> and <color=red>, each with its end, <i>like
// this</i>. What isn't closed, or is no such tag, is plain text.
#pragma once

#include <functional>
#include <optional>
#include <string_view>

#include "engine/graphics/image.h"

namespace engine {

struct RichStyle {
  bool isTag = false;  // the character belongs to a tag, and isn't shown
  bool bold = false, italic = false;
  std::optional<int> size;
  std::optional<Color32> color;
};

// Tells the style of each character that has one of its own.
void ReadRichText(std::u32string_view text, const std::function<void(size_t index, const RichStyle& style)>& tell);

}  // namespace engine
