// Loads a resource that lists assets, and finds these by name. For the owners of such lists, like the shader manager.
#pragma once

#include <string>
#include <unordered_map>

#include "resources/resources_manager.h"

namespace resources {

class AssetLoadDict {
 public:
  using LoadHandle = engine::Callback<void(bool success)>;

  AssetLoadDict() = default;
  ~AssetLoadDict() { if (engine::Player::Exists()) Destroy(); }
  AssetLoadDict(const AssetLoadDict&) = delete;
  AssetLoadDict& operator=(const AssetLoadDict&) = delete;

  // Takes the place of what was loaded before. The handle is called once, inside the call when the list is there
  // already.
  void Load(const std::string& assetListFilePath, LoadHandle onLoadHandle);
  // Null also when the asset is of another type.
  template <class T>
  T* GetAsset(const std::string& key) const {
    const auto found = _assetDict.find(key);
    return found == _assetDict.end() ? nullptr : dynamic_cast<T*>(found->second.Get());
  }
  // Ends the listed assets too, whoever holds them.
  void Destroy();

 private:
  void OnLoaded(engine::Object* asset);

  int32_t _load_id = 0;  // while the load is pending
  engine::Ref<engine::Object> _go_asset;
  LoadHandle _onLoadHandle;
  std::string _assetListFilePath;
  std::unordered_map<std::string, engine::Ref<engine::Object>> _assetDict;
};

}  // namespace resources
