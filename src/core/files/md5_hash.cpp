#include "core/files/md5_hash.h"

#include <algorithm>
#include <memory>
#include <openssl/evp.h>
#include <stdexcept>
#include <vector>

#include "core/base_logger.h"

namespace core {

namespace {

class Digest {
 public:
  Digest() : _context(EVP_MD_CTX_new(), &EVP_MD_CTX_free) { Check(EVP_DigestInit_ex(_context.get(), EVP_md5(), nullptr)); }
  void Add(const char* bytes, size_t length) { Check(EVP_DigestUpdate(_context.get(), bytes, length)); }
  std::string Text() {
    unsigned char digest[16];
    Check(EVP_DigestFinal_ex(_context.get(), digest, nullptr));
    std::string text;
    for (const unsigned char byte : digest) {
      text += "0123456789abcdef"[byte >> 4];
      text += "0123456789abcdef"[byte & 15];
    }
    return text;
  }

 private:
  static void Check(int result) { if (result != 1) throw std::runtime_error("MD5 is not available"); }
  std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)> _context;
};

}  // namespace

std::string MD5Hash::Get(std::string_view input, TextEncoding encoding) {
  if (encoding != TextEncoding::UTF8) return Get(Encode(input, encoding));
  Digest digest;
  digest.Add(input.data(), input.size());
  return digest.Text();
}

std::string MD5Hash::Get(std::istream& stream) {
  Digest digest;
  std::vector<char> block(64 * 1024);
  while (stream) {
    stream.read(block.data(), std::streamsize(block.size()));
    digest.Add(block.data(), size_t(stream.gcount()));
  }
  // A digest of half the content would pass for that of a damaged file.
  if (stream.bad() || !stream.eof()) throw std::runtime_error("the stream can't be read");
  return digest.Text();
}

bool MD5Hash::Matches(const std::string& digest, std::optional<std::string_view> check) {
  const auto lower = [](char c) { return c >= 'A' && c <= 'Z' ? char(c + 32) : c; };
  if (check && std::equal(digest.begin(), digest.end(), check->begin(), check->end(),
                          [&](char a, char b) { return a == lower(b); }))
    return true;
  BaseLogger::Warning("[MD5Hash] Verify failed, input:{0}, check:{1}", digest, check);
  return false;
}

bool MD5Hash::Verify(std::string_view input, std::optional<std::string_view> check, TextEncoding encoding) {
  return Matches(Get(input, encoding), check);
}

bool MD5Hash::Verify(std::istream& stream, std::optional<std::string_view> check) { return Matches(Get(stream), check); }

}  // namespace core
