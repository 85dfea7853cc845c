// Quality variants: some resources exist in several qualities, and the device's level decides which one is loaded. A
// resource is asked for without extension; the variant to use becomes its extension. Everybody comes through
// `ResManager`.
#pragma once

#include <string>
#include <string_view>

#include "core/files/nrbf.h"
#include "update/game/device_variants.h"

namespace resources {

class ResVarianter : public update::DeviceVariants {
 public:
  // The names of each path's variants, by level. Replaces an earlier table.
  void SetVariantInfo(core::TextLists table) { _resVarInfo = std::move(table); }
  void SetResVarLevel(int32_t level) { _resVarLevel = level; }
  int32_t GetResVarLevel() const override { return _resVarLevel; }

  bool HasResVariant(std::string_view path) const override { return _resVarInfo.contains(path); }
  // With its dot; ".ab" for what has no variants. Beyond the last level the last variant serves.
  std::string GetResVariantName(std::string_view path) const override;
  // The path with its variant's extension. One with a dot anywhere, even in a folder's name, stays as it is.
  std::string ResPathVariant(std::string_view path) const;
  // Without its last extension.
  static std::string TrimResPathVariant(std::string_view path) { return std::string(path.substr(0, path.rfind('.'))); }

 private:
  int32_t _resVarLevel = 0;
  core::TextLists _resVarInfo;
};

}  // namespace resources
