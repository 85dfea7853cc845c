// Where the resources of the chosen theme park lie: below a folder with its name.
#pragma once

#include <string>
#include <string_view>

namespace update {

class TPHelper {
 public:
  inline static std::string themeParkName = "mmo";
  // The folder of the boot's texts and dialogs.
  inline static std::string themeParkMapContent = "cn";

  static std::string GetTPPath(std::string_view path, std::string_view tp) {
    return std::string("VeskThemePark/").append(tp).append("/").append(path);
  }
  static std::string GetTPPath(std::string_view path) { return GetTPPath(path, themeParkName); }
  static std::string GetTPMapPath(std::string_view path, std::string_view tpMap) { return GetTPPath(path, tpMap); }
  static std::string GetTPMapPath(std::string_view path) { return GetTPMapPath(path, themeParkMapContent); }
};

}  // namespace update
