// By custom a bundle's main asset is the last one of its list.
#pragma once

#include <string_view>

#include "engine/asset_bundle.h"

namespace update {

struct AssetBundleExtensions {
  // The asset of that name, else the last of the list; null when the bundle holds none.
  static engine::Object* GetMainAsset(engine::AssetBundle& bundle, std::string_view mainAssetName = {}) {
    engine::Object* named = mainAssetName.empty() ? nullptr : bundle.Load(mainAssetName);
    return named ? named : GetMainAssetByAssetNameList(bundle);
  }
  static engine::Object* GetMainAssetByAssetNameList(engine::AssetBundle& bundle) {
    return bundle.AssetNames().empty() ? nullptr : bundle.Load(bundle.AssetNames().back());
  }
};

}  // namespace update
