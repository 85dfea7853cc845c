#include "resources/bundles/res_tables.h"

#include "core/files/path_utils.h"
#include "core/files/serializer_utils.h"
#include "core/game_logger.h"
#include "update/asset_bundle_extensions.h"
#include "update/game/game_version_mgr.h"
#include "update/tp_helper.h"
#include "update/transfers/simple_loader.h"

namespace resources {

std::optional<core::TextLists> LoadResTable(std::string_view name) {
  const std::string path = update::TPHelper::GetTPPath(name);
  engine::AssetBundle* bundle = engine::AssetBundle::Open(core::PathUtils::GetAutoResRealFilePath(path));
  if (!bundle) {
    update::GameVersionMgr::Instance().ForgetDamaged(path);
    return std::nullopt;
  }
  std::optional<core::TextLists> table;
  const update::Loaded loaded{.object = update::AssetBundleExtensions::GetMainAsset(*bundle)};
  if (const auto* text = dynamic_cast<engine::TextAsset*>(loaded.object))
    table = core::SerializerUtils::BinaryDerialize(text->Bytes());
  else if (loaded)
    core::GameLogger::Error("资源{0}文件数据获取错误 ({1})", name == VariantTable ? "变种" : "依赖", loaded);
  bundle->Unload(true);
  return table;
}

}  // namespace resources
