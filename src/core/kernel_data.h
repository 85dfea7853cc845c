// The configuration that the game downloads before the scripts start: a JSON document of the server's, read by key
// paths. Beside it, the fonts that the scripts choose and that text components use. Main thread only.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/json.h"
#include "engine/parts.h"
#include "engine/ui/font.h"

namespace core {

class KernelData {
 public:
  using Keys = std::vector<std::string>;

  static engine::Ref<engine::Font>& font() { return engine::Part<KernelData>()._font; }
  static engine::Ref<engine::Font>& blod_font() { return engine::Part<KernelData>()._blod_font; }  // the bold one

  // Throws std::runtime_error for anything but a JSON object; what was there before stays.
  static void ParseKernelData(std::string_view text);

  // The value at the path, from the document or from its member "normal", as text; none where the path leads nowhere.
  // Throws std::runtime_error when it leads through something that is no object.
  static std::optional<std::string> GetKernelDataByKeys(const Keys& keys);
  static std::optional<std::string> GetKernelDetailDataByKeys(const Keys& keys);

  static void ReleaseFontAsset();

 private:
  engine::JsonDocument _kernelData;
  engine::Ref<engine::Font> _font, _blod_font;
};

}  // namespace core
