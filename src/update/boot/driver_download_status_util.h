// What happens when one of the boot's downloads fails: it is reported, another content server takes over at once, and
// when there is none the user is asked, or the dialog tries again by itself. The boot waits as long as it takes.
#pragma once

#include <cstdint>
#include <string>

#include "engine/callback.h"
#include "net/transfer.h"

namespace update {

class DriverDownloadStatusUtil {
 public:
  struct DownLoadTypeData {
    int32_t switchRetryTime, errorCode, bakErrorCode;
    const char* errorContentKey;  // the dialog's text
    const char* errorInfo;        // the log's
  };
  using Retry = engine::Callback<void()>;

  // Each download names its kind first.
  static void SetDownloadConfigData(const DownLoadTypeData& data);
  static void OnDownLoadSuccess();
  // Who has no request tells the file's path. The retry runs in a later frame.
  static void OnDownLoadFailed(Retry retryCallBack, const net::TransferRequest& request, const std::string& filePath);

  // As `UrlList::SwitchCdnState`, with its reports.
  static int32_t SwitchCdnState();
  static void ShowConfirm(const std::string& contentKey, int32_t errorCode, Retry retryCallBack);

 private:
  DownLoadTypeData _useData{0, 0, 0, "", ""};
  bool _isInited = false;
};

}  // namespace update
