// What the boot has found out and everybody after it reads.
#pragma once

#include <memory>

#include "update/url_list.h"

namespace update {

struct DriverConfig {
  inline static std::unique_ptr<UrlList> urlList;  // null until the boot has read it
  inline static bool isHotRestart = false;         // the boot runs again within the same process
};

}  // namespace update
