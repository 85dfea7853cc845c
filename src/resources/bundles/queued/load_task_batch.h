// The loads that wait for a loader, in three queues by urgency, and for each path what its requesters want in sum.
#pragma once

#include <any>
#include <array>
#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/callback.h"
#include "resources/bundles/queued/res_item.h"
#include "resources/bundles/res_load.h"

namespace resources {

struct LoadResult {
  std::shared_ptr<ResItem> item;  // none when the load failed
  std::any param;
};

struct LoadParam {
  std::string resPath;
  BaseResLoadType brType = BaseResLoadType::BRLT_ABLoad;
  RIContentType ricType = RIContentType::RICT_AB;
  engine::Callback<void(const LoadResult&)> onLoaded;  // holds one reference of the item from then on
  std::any param;
};

struct TaskInfo {
  std::shared_ptr<LoadParam> loadParam;
  bool isUpRICTypeLoad = false;
};

struct TaskSetInfo {
  bool isNeedCache = false;
  std::optional<std::vector<std::shared_ptr<LoadParam>>> reqs;
};

class LoadTaskBatch {
 public:
  std::optional<TaskInfo> PopTask();
  // The richest content that anybody wants of the path.
  RIContentType GetCurUpestRICType(std::string_view path) const;
  TaskSetInfo PopTaskSetState(std::string_view path);

 private:
  friend struct LoadTaskFeed;
  struct TaskState {
    std::shared_ptr<LoadParam> loadParam;
    bool isUpRICTypeLoad = false;
    bool isNeedLoad = true;  // false: withdrawn
  };
  struct TaskSetState {
    RIContentType curUpestRICType = RIContentType::RICT_UNDEFINE;
    TaskSetInfo info;
  };

  std::array<std::deque<TaskState>, 3> _taskFlow;  // the first is served first
  std::map<std::string, TaskSetState, std::less<>> _taskSets;
};

}  // namespace resources
