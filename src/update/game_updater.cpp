#include "update/game_updater.h"

#include "core/files/path_utils.h"
#include "core/game_logger.h"
#include "engine/file_io.h"
#include "update/driver_config.h"
#include "update/game_version_mgr.h"
#include "update/simple_downloader.h"

namespace update {

using core::GameLogger;

bool GameUpdater::GetResDownloadInfo(const std::string& path, std::string& url, std::string& md5, int32_t& svn) {
  const bool isKnown = GameVersionMgr::Instance().GetServerResVV(path, md5, svn);
  const std::string server = DriverConfig::urlList ? DriverConfig::urlList->updateUrl : "";
  url = SimpleDownloader::UVRFileUrl(server + "/" + path, md5, svn);
  return isKnown;
}

bool GameUpdater::GetResDownloadInfo(const std::string& path, std::string& url) {
  std::string md5;
  int32_t svn;
  return GetResDownloadInfo(path, url, md5, svn);
}

std::shared_ptr<SWDownloadFile> GameUpdater::UpdateFile(const std::string& path, engine::Callback<void(int32_t)> onDownload) {
  std::string url, md5;
  int32_t svn;
  GetResDownloadInfo(path, url, md5, svn);
  // Without a destination the download reports that it can't write.
  const std::string file = engine::IsSafeRelativePath(path) ? core::PathUtils::GetPDResRealFilePath(path) : "";
  auto download = std::make_shared<SWDownloadFile>(url, md5, file, supportBreakPointResume);
  download->Start([=](int32_t result, const std::string& server) {
    const auto report = [](int32_t code, const std::string& message) { simLogRespond(code, message); };
    if (result == SWDownloadFile::Saved) {
      GameVersionMgr::Instance().MarkAppendUpdated(path);
    } else if (result == SWDownloadFile::WriteFailed) {
      report(1002, core::Format("url={0} localFilePath={1} 目标资源ip信息:{2}", url, file, server));
      GameLogger::Error("[GameUpdater] [{0}]: CreateBinFile Failed ({1}", path, url);
    } else if (result == SWDownloadFile::MD5Failed) {
      report(1003, core::Format("url={0} serverVersion={1} 目标资源ip信息:{2}", url, md5, server));
      GameLogger::Error("[GameUpdater] [{0}]: Download File MD5 Not Pass ({1}({2}))", path, url, md5);
    } else if (result == SWDownloadFile::DownloadFailed) {
      report(1001, core::Format("url={0} 目标资源ip信息:{1}", url, server));
      GameLogger::Error("GameUpdater [{0}]: Download Failed", path);
    }
    onDownload(result);
  });
  return download;
}

}  // namespace update
