// Texts are UTF-8 everywhere; who counts or looks at characters takes them apart here.
#pragma once

#include <string>
#include <string_view>

namespace engine {

// What is no valid UTF-8 becomes U+FFFD.
std::u32string DecodeUtf8(std::string_view text);
std::string EncodeUtf8(std::u32string_view characters);

}  // namespace engine
