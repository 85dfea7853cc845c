// The game's resource service, for scripts and native code: give it a path, get the main asset or the bundle. It loads
// the bundles that a path needs first, runs few loads at a time, and frees what nobody holds.
//
//   ResourcesManager::instance().Load("fx/spark", {}, [](engine::Object* prefab, const lua::Any&) { ... });
//
// Every callback that gets an object holds one reference, given back with `DecResRef`; one that gets null holds none. A
// reference counts on the bundle and, once for each way to it, on every bundle that it needs. Callbacks may use the
// manager as they like. Main thread only.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "engine/scene/routine.h"
#include "resources/ab_node.h"
#include "resources/game_res_depender.h"
#include "resources/load_queue.h"

namespace resources {

class ResourcesManager {
 public:
  int32_t MAX_LOAD_NUM_SAME_TIME = 5;
  static constexpr int32_t STEP_CLEAN_UP_INTERVAL = 15;  // seconds from pass to pass
  static constexpr int32_t CHECK_NUM_PER_STEP = 10;
  static constexpr int32_t MAX_DEL_NUM_PER_STEP = 1;
  static constexpr int32_t NODE_EXPIRE_TIME = 10;  // seconds that a free bundle stays

  static ResourcesManager& instance();
  static void SetMaxLoadNum(int32_t num) { instance().MAX_LOAD_NUM_SAME_TIME = num; }

  // Once a frame.
  void Update();

  // Calls back inside the call when the object is there already, and then returns 0; else returns the request's id. A
  // request without a callback takes no reference.
  int32_t Load(std::string_view path, lua::Any param, ResLoaded on_loaded, LoadPriority pri = LoadPriority::Normal,
               bool only_ab = false, bool ignore_unload_ab_on_loaded = false);
  // The asset is held during the call only.
  void SimpleLoad(std::string_view path, engine::Callback<void(engine::Object* asset)> action);
  // The caller gives the bundle back with `DecResRef`.
  void SimpleLoadAB(std::string_view path, engine::Callback<void(engine::Object* bundle)> action);
  // At once, from the device, and not counted.
  engine::Object* SimpleLoadSync(std::string_view path);
  // For a request whose callback has not run: it never will. An unknown id does nothing.
  void CancelLoad(std::string_view path, int32_t id);

  // The path as it is, extension included.
  bool CheckResIsReady(const std::string& path, bool only_ab) const;
  bool ResIsLoading(std::string_view path) const;
  // Null when it isn't there. Not counted.
  engine::Object* LoadedAsset(std::string_view path) const;
  bool IsDependedRes(std::string_view path) const { return _resDepender.IsDependedRes(path); }
  int32_t GetTheResRef(std::string_view path) const;

  // Nothing happens to bundles that aren't loaded.
  void AddResRef(std::string_view path);
  // What nobody holds any longer is freed later, or right now.
  void DecResRef(std::string_view path, bool destroy_right_now = false);

  // Frees all that nobody holds.
  void CleanUp();
  engine::Routine CleanUpAsync();
  int32_t ClearFreeABNodes();

  // Drops all loads, calling nobody, and all bundles, whoever holds them.
  void ClearAll();
  engine::Routine ClearAllAsync();
  void ClearAllTask();
  void ClearAllABNodes();
  // Withdraws all requests, and gives running loads some seconds to end.
  engine::Routine ClearAllTaskAsync(float maxWaitTime);

  // Collects garbage, then raises the script event "UNLOAD_RES". The costly parts run now and then only.
  void ReqGC();

  bool IsABNodeFree(const ABNode& node) const;
  const std::vector<std::shared_ptr<ABNode>>& Nodes() const { return _abNodes; }

 private:
  using NodePtr = std::shared_ptr<ABNode>;
  using Bundle = BundleNeeds::Bundle;

  ABNode* FindNode(const std::string& path) const;
  TaskPtr FindTask(const std::string& path) const;
  const NodePtr& GetOrCreateNode(const std::string& path);
  TaskPtr CreateTask(const std::string& path, LoadPriority pri, bool only_ab);

  void LoadDepend(const std::string& path, LoadPriority pri);
  // Each bundle that needs another holds a reference on it, but none does within a circle: that would never end.
  void AddDepender(const Bundle& bundle);
  // On the node, or on the task as long as there is no node.
  void AddPendingRef(const std::string& path, int32_t count);
  // On all that the path needs, once for each way; `sign` is 1 or -1.
  void AddDependRefs(const std::string& path, int32_t sign);

  const std::string* FindLacking(Task& task);
  void LoadDependAgain(const std::string& path, LoadPriority pri);
  void LoadAB(const TaskPtr& task);
  void UpdateABLoadings();
  void OnABLoaded(const TaskPtr& task);
  void UpdateCircleLoadings();
  void OnReady(const TaskPtr& task);
  void UpdateMainAssetLoadings();
  bool LoadMainAsset(const TaskPtr& task);
  void OnTaskFinish(const TaskPtr& task, engine::Object* object);
  void TakeDependersOfFailed(const Task& task, std::vector<TaskPtr>& failed);
  void Answer(const TaskPtr& task, engine::Ref<engine::Object> object);
  void Withdraw(Task& task, TaskDetail& detail);

  // With those of its circle.
  void DestroyABNode(const ABNode& node);
  void DropDestroyed();
  bool IsIdle(const std::string& path) const;
  void TryStartStepCleanUp();
  void StepCleanUp();
  engine::Routine DoGC(bool full_gc);

  LoadQueue _waitings;
  std::vector<TaskPtr> _abLoadings, _circleLoadings, _mainAssetLoadings;
  std::vector<TaskPtr> _answering;  // their callbacks are being called
  std::vector<NodePtr> _abNodes;    // in order of creation
  std::unordered_map<std::string, NodePtr> _abNodeDic;
  std::unordered_map<std::string, TaskPtr> _taskDic;
  game::ResDepender _resDepender;

  int32_t _cumulativeClearCount = 0;  // since the last unload of unused assets
  float _lastGcTime = 0;
  bool _inStepCleanUp = false;
  int32_t _lastCheckIndex = 0;
  float _lastCheckStartStepCleanUpTime = 0;
};

}  // namespace resources
