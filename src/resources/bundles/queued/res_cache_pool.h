// Keeps the items of queued loads that were to be cached. Now and then a sweep walks it from the newest to the oldest,
// a few at a time, and destroys what nobody holds and nobody has asked for in a while.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "resources/bundles/queued/res_item.h"

namespace resources {

class ResCachePool {
 public:
  std::shared_ptr<ResItem> OnlyGetResItem(std::string_view path) const;
  // Keeps the old item when the path is there.
  void AddResItem(const std::string& path, std::shared_ptr<ResItem> item);

  // One step of the sweep: once a frame.
  void Update();
  // Destroys at once what nobody holds.
  void Clearup();
  void ClearAll();

  // For every cache. In seconds: from one sweep to the next, between two steps, and how long an item must have lain
  // idle.
  static void SetUpdateParam(float checkTime, int32_t checkDelMaxNum, float checkStepTime, int32_t checkStepNum,
                             float clearTime);

 private:
  struct StrResItemData {
    std::string resPath;
    std::shared_ptr<ResItem> item;
  };
  void Step(float now);
  void Remove(size_t index);

  struct Pace {
    float CHECK_TIME = 30.0f;
    int32_t CHECK_DEL_MAX_NUM = 10;
    float CHECK_STEP_TIME = 0.3f;
    int32_t CHECK_STEP_NUM = 20;
    float CLEAR_TIME = 60.0f;
  };

  std::map<std::string, std::shared_ptr<ResItem>, std::less<>> _pools;
  std::vector<StrResItemData> _listPools;  // the same, in order of arrival
  float _lastCheckTime = 0, _lastCheckStepTime = 0;
  bool _isInStepClearup = false;
  int32_t _curCheckIdx = -1;
};

}  // namespace resources
