// Byte work for the scripts: GZip, slices as byte strings, pictures, a repeating-key XOR. Failures go to the console
// and give null.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "engine/graphics/texture.h"
#include "lua/convert.h"

namespace core {

class CompressTool {
 public:
  using Bytes = std::shared_ptr<lua::ByteArray>;

  static Bytes Compress(lua::ByteView bytes);
  static Bytes Decompress(lua::ByteView bytes);

  // `end` counts back from the end when it is 0 or below; both 0 = everything. Throws std::out_of_range for a slice
  // that reaches outside.
  static std::string ToLuaBuffer(lua::ByteView bytes, int32_t start = 0, int32_t end = 0);

  // From a PNG or JPEG file's bytes.
  static engine::Texture* LoadTextureFromBytes(std::optional<lua::ByteView> imageBytes);

  // Its own inverse. Without bytes or key the answer is the very object that came in.
  static Bytes EncryptXor(const Bytes& bytes, std::optional<std::string_view> key);
  static Bytes EncryptXor(std::string_view bytes, std::optional<std::string_view> key);
  static Bytes DecryptXor(const Bytes& bytes, std::optional<std::string_view> key) { return EncryptXor(bytes, key); }
  static Bytes DecryptXor(std::string_view bytes, std::optional<std::string_view> key) {
    return EncryptXor(bytes, key);
  }
};

}  // namespace core
