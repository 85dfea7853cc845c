// Videos come in high and in standard definition, and the device's class decides which file is meant. Everything else
// goes by `ResManager::ResPathVariant`.
#pragma once

#include <string>

#include "update/game/device_variants.h"

namespace resources {

class ExtraResVariantUtil {
 public:
  // Odd for high definition, even for standard; set once at the start.
  static int32_t& extraResType() { return update::DeviceVariants::extraResType(); }

  static std::string GetVariantResPath(const std::string& path);
  // On the content server; an address comes out even for what the server doesn't have.
  static std::string GetVariantUrl(const std::string& path);
  // The file, when the device has it.
  static std::string GetVariantFilePathOrUrl(const std::string& path);
  static bool LocalResExist(const std::string& path);
  static bool ServerResExist(const std::string& path);
};

}  // namespace resources
