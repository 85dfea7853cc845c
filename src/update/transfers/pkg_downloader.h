// How the hot update has a large package downloaded: it begins one, asks for the status now and then, and answers for
// the user when the download waits.
#pragma once

#include <cstdint>
#include <string>

namespace update {

enum class PkgDownloaderStatus {
  NOT_BEGIN = 0,
  FAIL = 1,
  DOWNLOADING = 2,
  CANCEL = 3,
  PAUSE = 4,
  SUCCESS = 5,
  PAUSE_NO_WIFI = 6,      // the user has not allowed a network that may cost money
  PAUSE_NO_INTERNET = 7,
};

class IPkgDownloader {
 public:
  virtual ~IPkgDownloader() = default;
  // Below the persistent root. False when it can't even begin.
  virtual bool BeginDownload(const std::string& url, const std::string& savefileName, const std::string& saveSubDir,
                             bool allowInternet, int64_t totalByteSize, const std::string& fileMD5) = 0;
  virtual PkgDownloaderStatus GetStatus() = 0;
  virtual float GetProgress() = 0;  // 0 to 1
  virtual void ToggleDownload(bool isContinue) = 0;
  virtual void SetAllowInternet() = 0;
  virtual std::string GetFailMsg() = 0;
  virtual void CancelNotiction() = 0;
};

struct PkgDownloaderHelper {
  // A package on disk whose size differs from the listed one by less than this many bytes counts as downloaded.
  static float GetPKgMaxDiffSize() { return 5.0f; }
};

}  // namespace update
