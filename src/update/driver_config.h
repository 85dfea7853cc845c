// What the boot has found out and everybody after it reads.
#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "engine/parts.h"
#include "update/url_list.h"

namespace update {

struct DriverConfig {
  static DriverConfig& Instance() { return engine::Part<DriverConfig>(); }

  int32_t defaultFrame = 30;  // frames a second while it boots
  int32_t lowFrame = 10;
  std::string urlListContent;         // as it was packaged, until the boot has looked for a new release
  std::unique_ptr<UrlList> urlList;   // null until the boot has read it
  bool isCheckUpdate = false;
  bool isHotRestart = false;          // the boot runs again within the same process
  std::string hotVerStr, aotVerStr;   // kept for the scripts
  bool hasCSUpdated = false;          // this boot has downloaded other game code
};

}  // namespace update
