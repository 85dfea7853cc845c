// What `ResourcesManager` knows of one bundle that has been loaded: the bundle while it is open, its main asset, and
// how many references hold it. Nodes belong to the manager; others use its `AddResRef` and `DecResRef`.
#pragma once

#include <string>
#include <unordered_set>

#include "core/game_logger.h"
#include "engine/content/asset_bundle.h"
#include "engine/player.h"

namespace resources {

struct ABNode {
  std::string path;
  engine::Ref<engine::AssetBundle> ab;  // missing when it failed, and once closed
  int32_t ref_count = 0;                // below 1 it may be freed
  float request_time = 0;               // when a reference was last added, in real time since the start
  engine::Ref<engine::Object> main_asset;
  std::unordered_set<std::string> dependers;  // bundles that need this one; each holds one reference
  bool isServedAsBundle = false;              // somebody works with the open bundle itself

  static float Now() { return float(engine::Player::Current().clock.RealTime()); }

  void AddRef(int32_t count) {
    if (count <= 0) return;
    ref_count += count;
    UpdateRequestTime();
  }
  void DecRef() { --ref_count; }
  void UpdateRequestTime() { request_time = Now(); }

  void AddDenpender(const std::string& depender) {
    if (dependers.insert(depender).second) AddRef(1);
  }
  void DelDenpender(const std::string& depender) {
    if (dependers.erase(depender)) DecRef();
  }

  void Destroy(bool ignore_tips) {
    if (ab) ab->Unload(true);
    ab = nullptr;
    main_asset = nullptr;
    ref_count = 0;
    if (!dependers.empty() && !ignore_tips) core::GameLogger::Error("销毁AB的时候，依赖者还存在：{0}", path);
    dependers.clear();
    path.clear();
  }
};

}  // namespace resources
