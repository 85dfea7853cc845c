#include "resources/extra_res_variant_util.h"

#include "core/files/path_utils.h"
#include "resources/bundles/res_manager.h"
#include "update/game/game_updater.h"
#include "update/game/game_version_mgr.h"

namespace resources {

using update::GameVersionMgr;

std::string ExtraResVariantUtil::GetVariantResPath(const std::string& path) {
  const size_t dot = path.rfind('.');
  if (dot == path.npos || dot == 0) return ResManager::Instance().ResPathVariant(path);
  const std::string base = path.substr(0, dot), extension = path.substr(dot);
  if (extension != ".mp4" && extension != ".m4v") return path;
  if (base.size() > 3 && (base.ends_with("_HD") || base.ends_with("_SD"))) return path;
  const std::string variant = base + (extraResType() & 1 ? "_HD" : "_SD") + extension;
  return GameVersionMgr::Instance().IsServerResExist(variant) ? variant : path;
}

std::string ExtraResVariantUtil::GetVariantUrl(const std::string& path) {
  std::string url;
  update::GameUpdater::GetResDownloadInfo(GetVariantResPath(path), url);
  return url;
}

std::string ExtraResVariantUtil::GetVariantFilePathOrUrl(const std::string& path) {
  return LocalResExist(path) ? core::PathUtils::GetAutoResRealFilePath(GetVariantResPath(path)) : GetVariantUrl(path);
}

bool ExtraResVariantUtil::LocalResExist(const std::string& path) {
  const auto* local = GameVersionMgr::Instance().GetLocalResVerEntry(GetVariantResPath(path));
  return local && !local->version.empty();  // damaged files have no version
}
bool ExtraResVariantUtil::ServerResExist(const std::string& path) {
  return GameVersionMgr::Instance().IsServerResExist(GetVariantResPath(path));
}

}  // namespace resources
