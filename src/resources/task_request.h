// One request for one bundle, made by `ResourcesManager` for a task that has come to its bundle. Requests for the same
// path share one load of the framework. A bundle that arrives for a cancelled request is closed, so nothing stays open
// after a restart.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/content/asset_bundle.h"
#include "engine/parts.h"
#include "engine/scene/routine.h"

namespace resources {

class TaskRequest : public std::enable_shared_from_this<TaskRequest> {
 public:
  enum State : int32_t { New = 1, Loading = 2, Cancelled = 3, Loaded = 4, Failed = 5, CancelledLate = 6 };

  explicit TaskRequest(std::string path) : _resPath(std::move(path)) {}

  void BeginLoadAB();
  void CancelLoadAB();

  // Every load under way. Their bundles are closed on arrival.
  static void CancelAll();
  // Until no load is under way or the time, in unscaled seconds, is over.
  static engine::Routine WaitForAllTREnd(float maxWaitTime);

  State state() const { return _state; }
  bool isCancel() const { return _state == Cancelled || _state == CancelledLate; }
  bool isDone() const { return _state == Loaded || _state == Failed; }
  engine::AssetBundle* GetAB() const { return _ab.Get(); }

 private:
  using Ptr = std::shared_ptr<TaskRequest>;

  void LoadABCB(engine::Object* loaded);
  void Take(engine::AssetBundle* bundle, State outcome);
  static std::vector<Ptr>::iterator Record(const std::string& path);

  // Whose load is under way: one for each path, and few at a time.
  struct Records { std::vector<Ptr> list; };
  static std::vector<Ptr>& GRecordTRs() { return engine::Part<Records>().list; }

  std::vector<Ptr> _laterTRs;  // came for the same path
  State _state = New;
  const std::string _resPath;
  engine::Ref<engine::AssetBundle> _ab;
};

}  // namespace resources
