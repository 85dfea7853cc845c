// The addresses of files on the content servers. Each version of a file has an address of its own, so that no cache on
// the way can give out an old one.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace update {

class SimpleDownloader {
 public:
  // "{0}" in the address becomes the MD5, and the build number goes before the extension: "a/b.ab" -> "a/b_12.ab".
  static std::string UVRFileUrl(std::string_view url, std::string_view md5, int32_t svn);
  static std::string UVRFileUrl(std::string_view url, int32_t svn);
};

}  // namespace update
