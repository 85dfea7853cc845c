#include "resources/res_ctrl.h"

#include "core/coroutine_helper.h"
#include "core/files/file_utils.h"
#include "core/files/path_utils.h"
#include "core/game_logger.h"
#include "core/script/lua_script_mgr.h"
#include "engine/player.h"
#include "engine/scene/asset.h"
#include "resources/bundles/queued/res_cache_pool.h"
#include "resources/bundles/res_manager.h"
#include "resources/bundles/res_manager_config.h"
#include "resources/extra_res_variant_util.h"
#include "update/driver_config.h"
#include "update/game/game_updater.h"
#include "update/game/game_version_mgr.h"

namespace resources {

using Variants = ExtraResVariantUtil;

void ResCtrl::LuaGC(bool force) { core::LuaScriptMgr::Instance().LuaGC(force); }
void ResCtrl::UnloadUnusedAssets() { engine::Assets::UnloadUnused(); }
void ResCtrl::GCCollect() { ++engine::Player::Current().collections; }
void ResCtrl::FullGC() {
  LuaGC(true);
  UnloadUnusedAssets();
  GCCollect();
}

void ResCtrl::ClearRes() {
  ResManager::Instance().Clearup();
  GCCollect();
}
void ResCtrl::SetLoaderCount(int32_t count) { ResManager::Instance().SetLoaderCount(count); }
void ResCtrl::SetCacheUpdateParam(float checkTime, int32_t checkDelMaxNum, float checkStepTime, int32_t checkStepNum,
                                  float clearTime) {
  ResCachePool::SetUpdateParam(checkTime, checkDelMaxNum, checkStepTime, checkStepNum, clearTime);
}

void ResCtrl::ClearTMPDownloadFile() {
  const std::string root = core::PathUtils::resRoot();
  if (!core::FileUtils::IsDirExists(root)) return;
  for (const std::string& file : core::FileUtils_ex::GetFiles(root, "*.dlt?", 1)) {
    core::GameLogger::Info("del {0}", file);
    core::FileUtils::DeleteFile(file);
  }
}

void ResCtrl::UpdateUrlPrefix() {
  const auto& urls = update::DriverConfig::Instance().urlList;
  ResManagerConfig::SetUrlPrefix((urls ? urls->updateUrl : "") + "/");
}

std::string ResCtrl::GetResUrl(const std::string& path) { return Variants::GetVariantUrl(path); }
std::string ResCtrl::GetResFilePathOrUrl(const std::string& path) { return Variants::GetVariantFilePathOrUrl(path); }
bool ResCtrl::LocalResExist(const std::string& path) { return Variants::LocalResExist(path); }
bool ResCtrl::ServerResExist(const std::string& path) { return Variants::ServerResExist(path); }
bool ResCtrl::ResNeedUpdate(const std::string& path) {
  return update::GameVersionMgr::Instance().IsNeedToUpdate(Variants::GetVariantResPath(path));
}
int64_t ResCtrl::GetResSize(const std::string& path) {
  return update::GameVersionMgr::Instance().GetServerResByte(Variants::GetVariantResPath(path));
}

std::shared_ptr<update::SWDownloadFile> ResCtrl::DownloadRes(const std::string& path, Downloaded onDownloaded) {
  return update::GameUpdater::UpdateFile(Variants::GetVariantResPath(path), std::move(onDownloaded));
}

void ResCtrl::DownloadRes(const std::string& path, Downloaded onDownloaded, engine::Callback<void(float)> onProgress) {
  const int64_t size = onProgress ? GetResSize(path) : 1;
  if (size <= 0) return onDownloaded(update::SWDownloadFile::DownloadFailed);
  const auto isEnded = std::make_shared<bool>(false);
  const auto download = DownloadRes(path, [=](int32_t result) {
    *isEnded = true;
    onDownloaded(result);
  });
  core::CoroutineHelper::Instance().StartCoroutine([=]() -> engine::Routine {
    while (!*isEnded) {
      onProgress(float(download->Update()) / float(size));
      co_await engine::RealSeconds{0.3f};
    }
  });
}

}  // namespace resources
