// Things kept for reuse, by key: instances of a resource under its path, plain records under a name of their own. While
// instances wait in a pool they hold references, so their bundle stays loaded. `ObjectPoolManager` owns the pools and
// empties those that got nothing for a while.
//
//   auto pool = ObjectPoolManager::GetInstance().GetPool("fx/spark");
//   engine::GameObject* spark = pool->PopGameObject();  // null when none waits
#pragma once

#include <limits>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/scene/game_object.h"

namespace resources {

// What `PushObject` takes: records whose memory is worth keeping.
struct PlainRecord {
  virtual ~PlainRecord() = default;
  virtual std::string ToString() const = 0;
};

class ObjectPool {
 public:
  ObjectPool(std::string path, bool needRefCount) : res_path(std::move(path)), need_ref_count(needRefCount) {}

  std::string res_path;
  std::optional<std::string> tag;
  const bool need_ref_count;
  uint16_t capacity = 20;            // of each kind
  int32_t min_capacity = -1;         // what `TryToReduceToMinCapacity` leaves of each kind; -1 = all
  uint16_t clean_pool_interval = 20;  // seconds without a push

  // What was pushed last. What has been destroyed meanwhile is passed over. An instance is shown again, among the roots
  // of the scene, with all places, opacities and hidden things below it as its prefab has them.
  engine::GameObject* PopGameObject();
  engine::Object* PopEngineObject();
  std::shared_ptr<PlainRecord> PopObject();

  // False when the pool is full or belongs to another path: the caller keeps the object. Instances wait hidden, and
  // far off the scene.
  bool PushGameObject(engine::GameObject* go, const std::string& path);
  bool PushEngineObject(engine::Object* u_obj, const std::string& path);
  bool PushObject(std::shared_ptr<PlainRecord> obj, const std::optional<std::string>& path = {});

  // True when engine objects were destroyed.
  bool Clear();
  bool TryClean();  // after the interval
  void TryToReduceToMinCapacity();

 private:
  template <class T> using Stack = std::vector<engine::Ref<T>>;
  template <class T> T* Pop(Stack<T>& stack);
  template <class T> bool MayPush(Stack<T>& stack, const T* object, const std::string& path);
  template <class T> void Push(Stack<T>& stack, T* object);
  template <class T> bool Reduce(Stack<T>& stack, size_t size);
  bool IsOwn(const std::string& path, const std::string& name) const;
  void Release() const;

  static constexpr float Never = std::numeric_limits<float>::max();
  float _lastPushTime = Never;
  Stack<engine::GameObject> _goPool, _coming;  // whoever hears that one is put away may do so too
  std::vector<std::shared_ptr<PlainRecord>> _objPool;
  Stack<engine::Object> _uObjPool;
};

class ObjectPoolManager {
 public:
  // The script event, without arguments, that tells the scripts that now is a good time to collect garbage.
  static constexpr const char* GCChanceEvent = "GC_CHANCE";

  static ObjectPoolManager& GetInstance();
  ObjectPoolManager();

  // Null once somebody has destroyed the root.
  engine::Transform* tRoot() const { return _goRoot ? &_goRoot->GetTransform() : nullptr; }

  // Made on first use, when the flag counts.
  std::shared_ptr<ObjectPool> GetPool(const std::string& res_path, bool need_ref_count = true);
  std::shared_ptr<ObjectPool> TryGetPool(const std::string& res_path) const;
  void ClearPool(const std::string& res_path);
  void ClearAllPool();
  bool TryCleanPool();
  void AllPoolTryToReduceToMinCapacity();
  void ChangePoolCleanIntervalByTag(const std::optional<std::string>& tag, uint16_t interval, bool isRestTag);

  // Once a frame.
  void Update();

 private:
  std::map<std::string, std::shared_ptr<ObjectPool>> _poolList;
  engine::Ref<engine::GameObject> _goRoot;
  int32_t _frameCount = 0;
};

}  // namespace resources
