#include "core/files/text_encoding.h"

namespace core {

std::u16string ToUtf16(std::string_view text) {
  std::u16string units;
  units.reserve(text.size());
  for (size_t i = 0; i < text.size();) {
    const auto lead = static_cast<unsigned char>(text[i++]);
    if (lead < 0x80) {
      units += char16_t(lead);
      continue;
    }
    const int follow = lead >= 0xF0 && lead < 0xF8 ? 3 : lead >= 0xE0 && lead < 0xF0 ? 2 : lead >= 0xC0 && lead < 0xE0 ? 1 : 0;
    char32_t point = lead & (0x3F >> follow);
    int read = 0;
    for (; read < follow && i < text.size() && (text[i] & 0xC0) == 0x80; ++read) point = point << 6 | (text[i++] & 0x3F);
    constexpr char32_t lowest[] = {0x110000, 0x80, 0x800, 0x10000};
    if (read < follow || point < lowest[follow] || point > 0x10FFFF || (point >= 0xD800 && point < 0xE000)) point = 0xFFFD;
    if (point < 0x10000) {
      units += char16_t(point);
    } else {
      units += char16_t(0xD7C0 + (point >> 10));
      units += char16_t(0xDC00 + (point & 0x3FF));
    }
  }
  return units;
}

std::string Encode(std::string_view text, TextEncoding encoding) {
  if (encoding == TextEncoding::UTF8) return std::string(text);
  std::string bytes;
  for (const char16_t unit : ToUtf16(text)) {
    bytes += char(unit & 0xFF);
    bytes += char(unit >> 8);
  }
  return bytes;
}

}  // namespace core
