// From a path to a living instance in one call: out of the pool when one waits there, else loaded and instantiated in
// its turn. Native code only.
//
//   auto spark = ResLoadAndInstHelper::Instance().Load("fx/spark", [](const auto& context) { Place(*context->go); });
//   ...
//   ResLoadAndInstHelper::Instance().Dispose(spark);  // at any time, once
//
// Contexts are recycled: nobody may use one that has been disposed of.
#pragma once

#include "resources/load_queue.h"
#include "resources/object_creator.h"
#include "resources/object_pool.h"

namespace resources {

class ResLoadAndInstHelper {
 public:
  struct LoadContextInfo;
  using Context = std::shared_ptr<LoadContextInfo>;
  using Handler = engine::Callback<void(const Context& context)>;

  struct LoadContextInfo : PlainRecord {
    std::string res_path;
    engine::Ref<engine::GameObject> go;
    int32_t load_id = 0;  // while the load is pending
    uint8_t inst_weight = 20;
    int32_t inst_request_id = -1;
    std::string creator_key;  // empty = the default creator
    lua::Any args;
    engine::Ref<engine::Object> asset;
    Handler handler;
    LoadPriority load_priority = LoadPriority::Normal;
    InstPriority inst_priority = InstPriority::Normal;
    std::weak_ptr<ObjectCreator> creator;  // has the request for the instance, which holds this

    std::string ToString() const override { return "LoadContextInfo " + res_path; }
  };

  static ResLoadAndInstHelper& Instance();

  // The handler is called once the instance is there, inside the call when the pool had one, or without an instance
  // when there can't be one.
  Context Load(std::string res_path, Handler handler, lua::Any param = {}, uint8_t inst_weight = 20,
               LoadPriority load_priority = LoadPriority::Normal, InstPriority inst_priority = InstPriority::Normal,
               std::string creator_key = {});
  void Dispose(const Context& context);
  // Before pools and creators are cleared.
  void Clear();

 private:
  ObjectPool& LoadInfoPool();
  std::shared_ptr<ObjectCreator> CreatorOf(const LoadContextInfo& context);
  void OnLoadFinish(engine::Object* asset, const Context& context);

  std::shared_ptr<ObjectPool> _loadInfoPool;
  std::shared_ptr<ObjectCreator> _objectCreator;
};

}  // namespace resources
