// MD5 digests as 32 lower-case hexadecimal digits, as the version lists carry them. Any thread may call.
#pragma once

#include <istream>
#include <optional>
#include <string>
#include <string_view>

#include "core/files/text_encoding.h"

namespace core {

class MD5Hash {
 public:
  // Of bytes, or of a text in another encoding than its own.
  static std::string Get(std::string_view input, TextEncoding encoding = TextEncoding::UTF8);
  // From the stream's position to its end. Throws when the stream can't be read.
  static std::string Get(std::istream& stream);

  // Letter case doesn't matter. A mismatch is logged; no digest never matches.
  static bool Verify(std::string_view input, std::optional<std::string_view> check,
                     TextEncoding encoding = TextEncoding::UTF8);
  static bool Verify(std::istream& stream, std::optional<std::string_view> check);

 private:
  static bool Matches(const std::string& digest, std::optional<std::string_view> check);
};

}  // namespace core
