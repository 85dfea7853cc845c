// The loaders: each fetches one resource and hands it, or null, to a callback. `ABResLoad` serves every bundle request
// of the game; `ResManager::SimLoadAB` makes one for each. The other kinds are for the queued loads.
#pragma once

#include <memory>
#include <string>

#include "engine/content/asset_bundle.h"
#include "engine/web/request.h"
#include "resources/bundles/res_manager.h"

namespace resources {

enum class BaseResLoadType : int32_t {
  BRLT_Undefined = -1,
  BRLT_ResourceLoad = 0,
  BRLT_ABLoad = 1,
  BRLT_ABCacheLoad = 2,
  BRLT_ABWebLoad = 3
};

class BasicResLoad : public std::enable_shared_from_this<BasicResLoad> {
 public:
  virtual ~BasicResLoad() = default;
  BaseResLoadType curBRLType() const { return _curBRLType; }

  // Calls back once, in a later frame. The loader lives until then by itself.
  engine::RoutineHandle BeginLoad(std::string path, SimLoadFinished callback);

 protected:
  explicit BasicResLoad(BaseResLoadType type) : _curBRLType(type) {}
  // Waits at least once before it sets `loaded`, or leaves it empty.
  virtual engine::Routine DoLoadInner(std::string path, engine::Ref<engine::Object>& loaded) = 0;

 private:
  engine::Routine Load(std::string path, SimLoadFinished callback);
  const BaseResLoadType _curBRLType;
};

// A bundle, from the device or the content server, as the version lists say.
class ABResLoad : public BasicResLoad {
 public:
  ABResLoad() : ABResLoad(BaseResLoadType::BRLT_ABLoad, "ABResLoad") {}

 protected:
  ABResLoad(BaseResLoadType type, const char* name) : BasicResLoad(type), _name(name) {}
  engine::Routine DoLoadInner(std::string path, engine::Ref<engine::Object>& loaded) override;
  // From the store or the package.
  virtual engine::Routine LoadLocal(std::string path, engine::Ref<engine::Object>& loaded);
  // After a download from `url` has been moved to `file`.
  virtual engine::Routine LoadMoved(std::string file, std::string url, engine::Ref<engine::Object>& loaded);

 private:
  engine::Routine LoadThroughStore(std::string path, std::string md5, int32_t svn, engine::Ref<engine::Object>& loaded);
  engine::Routine LoadThroughMemory(std::string path, std::string md5, int32_t svn,
                                    engine::Ref<engine::Object>& loaded);
  const char* const _name;
};

// The same, but takes bundles by address.
class ABResCacheLoad final : public ABResLoad {
 public:
  ABResCacheLoad() : ABResLoad(BaseResLoadType::BRLT_ABCacheLoad, "ABResCacheLoad") {}

 private:
  engine::Routine LoadLocal(std::string path, engine::Ref<engine::Object>& loaded) override;
  engine::Routine LoadMoved(std::string file, std::string url, engine::Ref<engine::Object>& loaded) override;
  static engine::Routine LoadFrom(std::shared_ptr<engine::Request> request, engine::Ref<engine::Object>& loaded);
};

// Belongs to another platform: always gives null.
class ABResWebLoad final : public BasicResLoad {
 public:
  ABResWebLoad() : BasicResLoad(BaseResLoadType::BRLT_ABWebLoad) {}

 private:
  engine::Routine DoLoadInner(std::string path, engine::Ref<engine::Object>& loaded) override;
};

// What is built into the player.
class ResourceResLoad final : public BasicResLoad {
 public:
  ResourceResLoad() : BasicResLoad(BaseResLoadType::BRLT_ResourceLoad) {}

 private:
  engine::Routine DoLoadInner(std::string path, engine::Ref<engine::Object>& loaded) override;
};

class ResLoadConfig {
 public:
  // A new loader; null, and an error line, for a type that has none here.
  static std::shared_ptr<BasicResLoad> GetResLoad(BaseResLoadType type);
};

}  // namespace resources
