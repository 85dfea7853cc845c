// Assets that come with the application itself: the bundle "Resources.ab" of the package, whose assets are named by
// path. It stays open.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "core/files/path_utils.h"
#include "engine/content/asset_bundle.h"
#include "engine/parts.h"

namespace resources {

class BuiltInResources {
 public:
  // Null when there is no such bundle.
  static engine::AssetBundle* Bundle() {
    auto& bundle = engine::Part<BuiltInResources>()._bundle;
    if (!bundle) bundle = engine::AssetBundle::Open(core::PathUtils::GetSAResRealFilePath("Resources.ab"));
    return bundle.Get();
  }
  // Those in that folder and below, or the one of that name; all for an empty path.
  static std::vector<engine::Ref<engine::Object>> LoadAll(std::string_view path) {
    std::vector<engine::Ref<engine::Object>> found;
    if (engine::AssetBundle* bundle = Bundle())
      for (const std::string& name : bundle->AssetNames())
        if (path.empty() || name == path || name.starts_with(std::string(path) + "/"))
          if (engine::Object* asset = bundle->Load(name)) found.emplace_back(asset);
    return found;
  }

 private:
  engine::Ref<engine::AssetBundle> _bundle;
};

}  // namespace resources
