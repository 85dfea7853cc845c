// Downloads one of the boot's files, checks it against the server's list and puts it into the persistent store.
#pragma once

#include <string>

#include "engine/parts.h"
#include "engine/scene/routine.h"
#include "update/transfers/log_respond_data.h"

namespace update {

class DriverUpdater {
 public:
  // Told of failed downloads.
  static LogRespondData::SimLogRespond& simLogRespond() { return engine::Part<DriverUpdater>()._simLogRespond; }

  static std::string GetResBaseUrl(std::string_view path);
  // Calls one of the first two, once.
  static engine::Routine UpdateFile(std::string filePath, engine::Callback<void(const std::string& bytes)> onDownloaded,
                                    engine::Callback<void()> onDownloadFailed,
                                    engine::Callback<void(float)> onDownloadProgress = {});

 private:
  LogRespondData::SimLogRespond _simLogRespond;
};

}  // namespace update
