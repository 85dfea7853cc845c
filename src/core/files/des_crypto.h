// Decrypts the game-code bundle for the boot. The key comes from the native library "key" while the program runs; it is
// neither stored nor logged.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace core {

class DESCrypto {
 public:
  // These throw std::runtime_error when the library or its function is missing.
  static int32_t GetResKey(int32_t index);
  static std::string GetResNumber();

  // CBC, the 8-byte key is also the initialisation vector. Throws std::runtime_error for damaged data or a wrong key.
  static std::string Decrypt(std::string_view encrypted, std::string_view key);
};

}  // namespace core
