// Scrambling of script and schema bundles: it hides texts from a casual look and is no protection. The table and the
// start value are a setting that the producer of the bundles and the game share; there is none built in.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace app {

class XorCode {
 public:
  // Its own inverse, in place. `key` is the place in the table where the first byte begins.
  std::string& XorCodeFunc(std::string& data, int32_t key) const {
    for (char& byte : data) {
      key %= 256;
      byte = char(uint8_t(byte) ^ _passArr[uint8_t(key)]);
      ++key;
    }
    return data;
  }
  std::string Apply(std::string_view data) const {
    std::string copy(data);
    return XorCodeFunc(copy, _start);
  }

  // A key file: the table's 256 bytes, then the start value as a little-endian 32-bit number that isn't negative.
  static std::optional<XorCode> FromBytes(std::string_view file);

  // What the loaders use for bundles that are marked as scrambled; unset, these can't be read.
  static std::optional<XorCode>& Setting();

 private:
  std::array<uint8_t, 256> _passArr{};
  int32_t _start = 0;
};

}  // namespace app
