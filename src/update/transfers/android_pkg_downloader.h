// Lets the application around the game download a package, with a notification, while the game sleeps too. The
// application reports how it goes on; a network that may cost money is used only when the user allows it.
#pragma once

#include <optional>

#include "engine/host/host.h"
#include "update/transfers/pkg_downloader.h"

namespace update {

// What the notification looks like.
struct AndroidPkgDownloadHelper {
  static bool GetIsNeedNotifaction() { return true; }
  static bool GetIsNeedNotiWhenFrontground() { return true; }
  static std::string GetDownloadNotiLargeIconPath() { return "unwanted"; }
  static std::string GetDownloadFailNotiDesc() { return "auto"; }
};

struct PkgDownloadInfo {
  std::string id;
  int32_t status = -1;  // nothing reported yet; then 0 failed, 1 downloading, 2 paused, 3 finished, 4 cancelled
  int64_t curSize = 0, totalSize = 0;
  std::string failMsg;
  bool allowInternet = false;
  int64_t mostBytes = 0;  // an answer without end must not fill the device
};

class AndroidPkgDownloader final : public IPkgDownloader {
 public:
  bool BeginDownload(const std::string& url, const std::string& savefileName, const std::string& saveSubDir,
                     bool allowInternet, int64_t totalByteSize, const std::string& fileMD5) override;
  PkgDownloaderStatus GetStatus() override;
  float GetProgress() override;
  void ToggleDownload(bool isContinue) override;
  void SetAllowInternet() override;
  std::string GetFailMsg() override;
  void CancelNotiction() override;

  static bool SetDownloadListener();
  // The application's report. False when it is of no use: damaged, or about an earlier download.
  static bool SetPkgDownloadInfo(const std::string& jsonObj);

 private:
  // Of all downloads together: only the latest one counts.
  struct Shared {
    bool hasSetListener = false;
    int32_t id = 0;
    std::optional<PkgDownloadInfo> pkgDownloadInfo;
  };
  static Shared& All();
  static bool Ask(const char* method, const engine::HostArguments& arguments, const char* failure);

  std::string _downloadId;
};

}  // namespace update
