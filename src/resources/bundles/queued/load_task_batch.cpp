#include "resources/bundles/queued/load_task_batch.h"

#include "core/game_logger.h"

namespace resources {

using core::GameLogger;

std::optional<TaskInfo> LoadTaskBatch::PopTask() {
  for (auto& queue : _taskFlow)
    while (!queue.empty()) {
      const TaskState task = std::move(queue.front());
      queue.pop_front();
      if (task.isNeedLoad) return TaskInfo{task.loadParam, task.isUpRICTypeLoad};
    }
  return std::nullopt;
}

RIContentType LoadTaskBatch::GetCurUpestRICType(std::string_view path) const {
  const auto found = _taskSets.find(path);
  if (found != _taskSets.end()) return found->second.curUpestRICType;
  GameLogger::Error("[RM.LTB.GCURT] {0} not exist in taskSets Dict!, return RICT_UNDEFINE", path);
  return RIContentType::RICT_UNDEFINE;
}

TaskSetInfo LoadTaskBatch::PopTaskSetState(std::string_view path) {
  const auto found = _taskSets.find(path);
  if (found == _taskSets.end()) {
    GameLogger::Warning("[RM.LTB.PTSS] {0} not exist in taskSets Dict!", path);
    return {};
  }
  return std::move(_taskSets.extract(found).mapped().info);
}

}  // namespace resources
