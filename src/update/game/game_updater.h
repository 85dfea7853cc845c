// Brings game resources up to date, one by one or by update packages, and knows where on the content server they are.
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "engine/callback.h"
#include "engine/parts.h"
#include "engine/scene/routine.h"
#include "update/transfers/log_respond_data.h"
#include "update/transfers/sw_download_file.h"

namespace update {

class GameUpdater {
 public:
  // Told of failed downloads.
  static LogRespondData::SimLogRespond& simLogRespond() { return engine::Part<GameUpdater>()._simLogRespond; }
  static bool& supportBreakPointResume() { return engine::Part<GameUpdater>()._supportBreakPointResume; }

  static void InitUpdater() { supportBreakPointResume() = true; }
  static std::string GetResBaseUrl(std::string_view path);
  // An address comes out in any case; false when the server list lacks the path.
  static bool GetResDownloadInfo(const std::string& path, std::string& url, std::string& md5, int32_t& svn);
  static bool GetResDownloadInfo(const std::string& path, std::string& url, std::string& md5);
  static bool GetResDownloadInfo(const std::string& path, std::string& url);

  // Fetches the file into the persistent store and records it in the local list. Whoever gets the download keeps it,
  // and calls its `Update` until `onDownload` has come, with a `SWDownloadFile::Result`.
  static std::shared_ptr<SWDownloadFile> UpdateFile(const std::string& path,
                                                    engine::Callback<void(int32_t)> onDownload = {},
                                                    std::shared_ptr<DownloadTurns> turns = {});

  // Puts into the store what a package brings that is newer than the local files and used by this device, records it
  // and the package, and deletes the package. A package that can't be read stays where it is. `onProgress` hears once a
  // frame how far the unpacking is, and then the recording, each from 0 to 1.
  static engine::Routine UnzipAndUpdate(std::string packageName, std::string packageFile,
                                        engine::Callback<void(float, float)> onProgress);

  // Of a single file's download, in the form that the reports' readers know.
  static void ReportFailure(const LogRespondData::SimLogRespond& respond, int32_t result, const std::string& url,
                            const std::string& md5, const std::string& file, const std::string& server);

 private:
  static bool MayWrite(std::string_view path, bool isKnown);

  LogRespondData::SimLogRespond _simLogRespond;
  bool _supportBreakPointResume = true;
};

}  // namespace update
