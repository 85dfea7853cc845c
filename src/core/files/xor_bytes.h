// The repeating-key XOR of stored script texts. It hides them from a casual look and is no protection.
#pragma once

#include <stdexcept>
#include <string>
#include <string_view>

namespace core {

// Its own inverse. Throws std::invalid_argument when there are bytes but no key.
inline std::string XorBytes(std::string_view bytes, std::string_view key) {
  if (key.empty() && !bytes.empty()) throw std::invalid_argument("the key is empty");
  std::string result(bytes);
  for (size_t i = 0; i < result.size(); ++i) result[i] = char(result[i] ^ key[i % key.size()]);
  return result;
}

}  // namespace core
