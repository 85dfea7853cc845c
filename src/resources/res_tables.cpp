#include "resources/res_tables.h"

#include "core/files/path_utils.h"
#include "core/files/serializer_utils.h"
#include "update/asset_bundle_extensions.h"
#include "update/tp_helper.h"

namespace resources {

std::optional<core::TextLists> LoadResTable(std::string_view name) {
  engine::AssetBundle* bundle =
      engine::AssetBundle::Open(core::PathUtils::GetAutoResRealFilePath(update::TPHelper::GetTPPath(name)));
  if (!bundle) return std::nullopt;
  std::optional<core::TextLists> table;
  if (const auto* text = dynamic_cast<engine::TextAsset*>(update::AssetBundleExtensions::GetMainAsset(*bundle)))
    table = core::SerializerUtils::BinaryDerialize(text->Bytes());
  bundle->Unload(true);
  return table;
}

}  // namespace resources
