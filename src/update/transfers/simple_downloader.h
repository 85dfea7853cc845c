// Single downloads from the content servers, as routines: whoever starts one on a host is told the outcome once. Each
// version of a file has an address of its own, so that no cache on the way can give out an old one.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "engine/parts.h"
#include "net/transfer.h"

namespace update {

class SimpleDownloader {
 public:
  using Finished = net::TransferFinished;
  using Progress = net::TransferProgress;
  using Version = const std::optional<std::string>&;

  // The header with which a fresh answer is asked for.
  static void SetCacheControlKV(std::string ccK, std::string ccV) {
    engine::Part<net::CacheControl>() = {std::move(ccK), std::move(ccV)};
  }

  // A list or configuration is refused beyond this.
  static constexpr int64_t MostBytesOfText = 8 << 20;

  // Of a list or a configuration. "{0}" in the address becomes the version. Without one, no cache will have the
  // address. None, and the failure told at once, when the address can't be filled in.
  static std::optional<engine::Routine> DownloadURFile(std::string_view url, Version verStr,
                                                       Finished onDownloadFinished, Progress onDownloadProgress = {});
  // A file under its build number. `byteSize` is the listed one; 0 = unknown.
  static engine::Routine DownloadURVFile(std::string_view url, Version verStr, int32_t svnVer,
                                         Finished onDownloadFinished, Progress onDownloadProgress = {},
                                         int64_t byteSize = 0);

  // "{0}" in the address becomes the MD5, and the build number goes before the extension: "a/b.ab" -> "a/b_12.ab".
  static std::string UVRFileUrl(std::string_view url, std::string_view md5, int32_t svn);
  static std::string UVRFileUrl(std::string_view url, int32_t svn);
};

}  // namespace update
