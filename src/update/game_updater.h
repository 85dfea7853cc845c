// Brings single game resources up to date, and knows where on the content server they are.
#pragma once

#include <memory>
#include <string>

#include "engine/callback.h"
#include "update/sw_download_file.h"

namespace update {

class GameUpdater {
 public:
  // Told of failed downloads: a code and a text.
  inline static engine::Callback<void(int32_t code, const std::string& message)> simLogRespond;
  inline static bool supportBreakPointResume = true;

  // An address comes out in any case; false when the server list lacks the path.
  static bool GetResDownloadInfo(const std::string& path, std::string& url, std::string& md5, int32_t& svn);
  static bool GetResDownloadInfo(const std::string& path, std::string& url);

  // Fetches the file into the persistent store and records it in the local list. Whoever gets the download keeps it, and
  // calls its `Update` until `onDownload` has come, with a `SWDownloadFile::Result`.
  static std::shared_ptr<SWDownloadFile> UpdateFile(const std::string& path, engine::Callback<void(int32_t)> onDownload);
};

}  // namespace update
