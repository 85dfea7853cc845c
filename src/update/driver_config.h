// What the boot has found out and everybody after it reads.
#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "update/url_list.h"

namespace update {

struct DriverConfig {
  inline static int32_t defaultFrame = 30;  // frames a second while it boots
  inline static int32_t lowFrame = 10;
  inline static std::string urlListContent;         // as it was packaged, until the boot has looked for a new release
  inline static std::unique_ptr<UrlList> urlList;   // null until the boot has read it
  inline static bool isCheckUpdate = false;
  inline static bool isHotRestart = false;          // the boot runs again within the same process
  inline static std::string hotVerStr, aotVerStr;   // kept for the scripts
  inline static bool hasCSUpdated = false;          // this boot has downloaded other game code
};

}  // namespace update
