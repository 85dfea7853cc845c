// Which of a resource's variants this device uses. The version lists ask, so that no other variant is ever downloaded;
// resource management knows, and sets `source`.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "engine/callback.h"
#include "engine/parts.h"

namespace update {

class DeviceVariants {
 public:
  virtual ~DeviceVariants() = default;
  // Whether there are variants of the path, which has no extension.
  virtual bool HasResVariant(std::string_view path) const = 0;
  // The extension of the one to use, with its dot.
  virtual std::string GetResVariantName(std::string_view path) const = 0;
  virtual int32_t GetResVarLevel() const = 0;

  static engine::Callback<const DeviceVariants*()>& source() { return engine::Part<Settings>().source; }
  // Videos: odd for high definition, even for standard.
  static int32_t& extraResType() { return engine::Part<Settings>().extraResType; }

 private:
  struct Settings {
    engine::Callback<const DeviceVariants*()> source;
    int32_t extraResType = 0;
  };
};

}  // namespace update
