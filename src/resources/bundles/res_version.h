// What the version lists mean for one resource file: which version it should have, and where a load gets it from.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace resources {

class ResVersion {
 public:
  // Ways to fetch a file, the ones of its resource type. Any other number: treated as `Local`, with an error line.
  enum Kind : int32_t { Local = 1, Store = 2, StoreToo = 3, Memory = 4, MemoryToo = 5 };

  // False, with an empty text and 0, when the server list lacks the path.
  static bool GetResVVT(std::string_view filePath, std::string& md5, int32_t& svn, int32_t& kind);

  // Puts a verified download in its place, over an older file, and records it in the local list. 1, or -1 when it
  // can't be moved: then the download is gone and the older file still there.
  static int32_t MovePDRes(std::string_view filePath, const std::string& source, const std::string& destination);

  // "ui/login.ab" -> "login".
  static std::string GetMainAssetName(std::string_view path);
};

}  // namespace resources
