#include "core/files/text_encoding.h"

#include "engine/utf8.h"

namespace core {

std::u16string ToUtf16(std::string_view text) {
  std::u16string units;
  units.reserve(text.size());
  for (const char32_t point : engine::DecodeUtf8(text)) {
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
