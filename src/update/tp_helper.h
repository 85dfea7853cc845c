// Where the resources of the chosen theme park lie, below a folder with its name, and the short texts of the boot's
// dialogs, looked up by key.
#pragma once

#include <map>
#include <optional>
#include <string>
#include <string_view>

#include "engine/parts.h"
#include "engine/scene/routine.h"

namespace update {

struct Loaded;

class TPHelper {
 public:
  static std::string& themeParkName() { return engine::Part<TPHelper>()._themeParkName; }
  // The folder of the boot's texts and dialogs.
  static std::string& themeParkMapContent() { return engine::Part<TPHelper>()._themeParkMapContent; }
  static std::string& themeParkCustomContent() { return engine::Part<TPHelper>()._themeParkCustomContent; }

  static std::string GetTPPath(std::string_view path, std::string_view tp) {
    return std::string("VeskThemePark/").append(tp).append("/").append(path);
  }
  static std::string GetTPPath(std::string_view path) { return GetTPPath(path, themeParkName()); }
  static std::string GetTPMapPath(std::string_view path, std::string_view tpMap) { return GetTPPath(path, tpMap); }
  static std::string GetTPMapPath(std::string_view path) { return GetTPMapPath(path, themeParkMapContent()); }

  // Reads the texts from "Vesk/Driver/INContent.ab"; when that fails the old ones stay.
  static engine::Routine InitI18NContent();
  static void OnI18NDriverFileLoadFinished(const Loaded& loaded);
  // The key itself when there is no text for it.
  static std::string I18NGetContent(std::string_view key);

 private:
  std::string _themeParkName = "mmo", _themeParkMapContent = "cn", _themeParkCustomContent;
  std::map<std::string, std::string, std::less<>> _i18nContent;
};

}  // namespace update
