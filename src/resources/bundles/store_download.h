// Brings one file of the content server into the persistent store: checked by its MD5, and noted in the local version
// list. Bundles and sound banks come this way.
#pragma once

#include <string>

#include "engine/scene/routine.h"
#include "engine/web/http.h"

namespace resources {

class StoreDownload {
 public:
  // Each file is fetched once at a time: two would write the same temporary file. Whoever finds one under way waits,
  // and then looks whether the file is there.
  static bool IsUnderWay(const std::string& path);

  // `isThere` tells whether it worked.
  static engine::Routine Fetch(std::string path, std::string md5, int32_t svn, bool& isThere);

  // The server list knows how long a file is.
  static engine::HttpOptions OptionsOf(const std::string& path, const std::string& url);
};

}  // namespace resources
