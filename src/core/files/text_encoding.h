// The encodings in which a text can be asked for as bytes. Texts are UTF-8 inside the system.
#pragma once

#include <string>
#include <string_view>

namespace core {

enum class TextEncoding { UTF8, UTF16 };  // no byte-order mark; UTF-16 with the low byte first

// What is no valid UTF-8 becomes U+FFFD.
std::u16string ToUtf16(std::string_view text);

std::string Encode(std::string_view text, TextEncoding encoding);

}  // namespace core
