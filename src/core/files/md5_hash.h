// MD5 digests as 32 lower-case hexadecimal digits, as the version lists carry them. Any thread may call.
#pragma once

#include <istream>
#include <optional>
#include <string>
#include <string_view>

#include "core/files/text_encoding.h"

struct evp_md_ctx_st;

namespace core {

// A digest of bytes that come in pieces. A copy goes on by itself.
class MD5Digest {
 public:
  MD5Digest();
  MD5Digest(const MD5Digest& other);
  MD5Digest& operator=(MD5Digest other) noexcept;
  ~MD5Digest();
  void Add(std::string_view bytes);
  // Of all so far; more may follow.
  std::string Text() const;

 private:
  evp_md_ctx_st* _context;
};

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
  static bool Matches(const std::string& digest, std::optional<std::string_view> check);
};

}  // namespace core
