// The framework's half of resource management, beneath the game's `ResourcesManager`: quality variants, versions, and
// the load of one bundle from the device or the content server. It keeps no record of what it has loaded; whoever gets
// a bundle owns it. Main thread only.
//
//   ResManager::Instance().SimLoadAB("ui/login", [](engine::Object* bundle) { ... });
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "engine/callback.h"
#include "engine/scene/object.h"
#include "engine/scene/routine.h"
#include "resources/bundles/res_varianter.h"
#include "resources/bundles/res_version.h"

namespace resources {

class DoTaskDispatcher;
class LoadTaskBatch;
class ResCachePool;
class ResDepender;

// The loaded bundle, or null.
using SimLoadFinished = engine::Callback<void(engine::Object* asset)>;

class ResManager {
 public:
  // Made on first use, and anew after each release. Loads that are still under way at a release go on and report.
  static ResManager& Instance();
  static void ReleaseInstance();
  ResManager();
  ~ResManager();
  ResManager(const ResManager&) = delete;

  // Calls back exactly once, in a later frame and never inside the call: with the `AssetBundle`, or null when it can't
  // be fetched or read.
  engine::RoutineHandle SimLoadAB(std::string_view path, SimLoadFinished callback);
  // The main asset of a bundle that is on the device, at once; null when there is none. The bundle is closed again.
  engine::Object* SimLoadRes(std::string_view path);

  void SetResVarLevel(int32_t level) { _resVarianter.SetResVarLevel(level); }
  int32_t GetResVarLevel() const { return _resVarianter.GetResVarLevel(); }
  bool HasResVariant(std::string_view path) const { return _resVarianter.HasResVariant(path); }
  std::string GetResVarName(std::string_view path) const { return _resVarianter.GetResVariantName(path); }
  // The path under which a resource is loaded, and which the tables and the records of loaded bundles go by.
  std::string ResPathVariant(std::string_view path) const { return _resVarianter.ResPathVariant(path); }
  std::string ResPathConvert(std::string_view path) const { return ResPathVariant(path); }
  static std::string TrimResPath(std::string_view path) { return ResVarianter::TrimResPathVariant(path); }

  // Marks a bundle as one that others need, whatever the dependency table says.
  void AddDependedRes(std::string_view path);

  ResVersion& resVersion() { return _resVersion; }
  ResVarianter& resVarianter() { return _resVarianter; }
  ResDepender& resDepender() { return *_resDepender; }

  // The queue-driven loads and their cache: once a frame.
  void Update();
  void SetLoaderCount(int32_t count);
  // Drops what the cache holds for nobody, and all unused assets.
  void Clearup();

 private:
  friend struct LoadTaskFeed;
  ResVersion _resVersion;
  ResVarianter _resVarianter;
  std::unique_ptr<ResDepender> _resDepender;
  std::unique_ptr<LoadTaskBatch> _loadTaskBatch;
  std::unique_ptr<ResCachePool> _cachePool;
  std::shared_ptr<DoTaskDispatcher> _doTaskDispatcher;
};

}  // namespace resources
