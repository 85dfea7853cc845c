#include "engine/utf8.h"

namespace engine {

std::u32string DecodeUtf8(std::string_view text) {
  std::u32string characters;
  characters.reserve(text.size());
  for (size_t i = 0; i < text.size();) {
    const auto lead = static_cast<unsigned char>(text[i++]);
    if (lead < 0x80) {
      characters += lead;
      continue;
    }
    const int follow = lead >= 0xF0 && lead < 0xF8   ? 3
                       : lead >= 0xE0 && lead < 0xF0 ? 2
                       : lead >= 0xC0 && lead < 0xE0 ? 1
                                                     : 0;
    char32_t point = lead & (0x3F >> follow);
    int read = 0;
    for (; read < follow && i < text.size() && (text[i] & 0xC0) == 0x80; ++read)
      point = point << 6 | (text[i++] & 0x3F);
    constexpr char32_t lowest[] = {0x110000, 0x80, 0x800, 0x10000};
    if (read < follow || point < lowest[follow] || point > 0x10FFFF || (point >= 0xD800 && point < 0xE000))
      point = 0xFFFD;
    characters += point;
  }
  return characters;
}

std::string EncodeUtf8(std::u32string_view characters) {
  std::string text;
  text.reserve(characters.size());
  for (const char32_t point : characters) {
    const auto add = [&](char32_t bits, unsigned lead = 0x80) { text += char(lead | (bits & 0x3F)); };
    if (point < 0x80) text += char(point);
    else if (point < 0x800) add(point >> 6, 0xC0), add(point);
    else if (point < 0x10000) add(point >> 12, 0xE0), add(point >> 6), add(point);
    else add(point >> 18, 0xF0), add(point >> 12), add(point >> 6), add(point);
  }
  return text;
}

}  // namespace engine
