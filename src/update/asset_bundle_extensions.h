// By custom a bundle's main asset is the last one of its list; null stands for a bundle without any.
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "engine/content/asset_bundle.h"

namespace update {

struct AssetBundleExtensions {
  // The asset of that name, else the main asset.
  static engine::Object* GetMainAsset(engine::AssetBundle& bundle, std::string_view mainAssetName = {}) {
    engine::Object* named = mainAssetName.empty() ? nullptr : bundle.Load(mainAssetName);
    return named ? named : GetMainAssetByAssetNameList(bundle);
  }
  static engine::Object* GetMainAssetByAssetNameList(engine::AssetBundle& bundle) {
    return bundle.AssetNames().empty() ? nullptr : bundle.Load(bundle.AssetNames().back());
  }

  // The asset of that name and no other, or without a name the main asset.
  static std::shared_ptr<engine::AssetRequest> GetMainAssetAsync(engine::AssetBundle& bundle,
                                                                 const std::string& mainAssetName = {}) {
    return mainAssetName.empty() ? GetMainAssetAsyncByAssetNameList(bundle) : bundle.LoadAsync(mainAssetName);
  }
  static std::shared_ptr<engine::AssetRequest> GetMainAssetAsyncByAssetNameList(engine::AssetBundle& bundle) {
    return bundle.AssetNames().empty() ? nullptr : bundle.LoadAsync(bundle.AssetNames().back());
  }

  static void UnloadEx(engine::AssetBundle& bundle, bool unloadAllLoadedObjects) {
    bundle.Unload(unloadAllLoadedObjects);
  }
};

}  // namespace update
