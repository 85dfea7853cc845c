// Carries out the queued loads with a small number of loaders: takes a task a frame, loads, sets the content of the
// item, and calls the requesters. `ResManager` owns the one there is. In this game nothing queues loads, they all go
// through `ResManager::SimLoadAB`; what is here serves whoever does.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "resources/bundles/queued/load_task_batch.h"
#include "resources/bundles/queued/res_cache_pool.h"

namespace resources {

// Loaded items that are to get a richer content, each held by one reference until it has it.
class ResUpRICTLoadHelper {
 public:
  // False without a record of the path.
  bool SetUpRICTLoadTaskLoadState(std::string_view path, bool state);
  void EndUpRICTLoadTask(std::string_view path);

 private:
  friend struct LoadTaskFeed;
  struct UpRICTLoadInfo {
    std::shared_ptr<ResItem> resItem;
    bool loadingState = false;
  };
  std::map<std::string, UpRICTLoadInfo, std::less<>> _upRICTLoadData;
};

class DoTaskDispatcher : public std::enable_shared_from_this<DoTaskDispatcher> {
 public:
  DoTaskDispatcher(LoadTaskBatch& batch, ResCachePool& cache) : _loadTaskBatch(batch), _cachePool(cache) {}

  void Update();
  // One at least. A busy loader ends its load first.
  void SetLoaderCount(int32_t count);

 private:
  friend struct LoadTaskFeed;
  struct BasicResLoader {
    std::shared_ptr<BasicResLoad> resLoad;
    bool isInLoad = false;
    std::string inLoadResPath;
  };

  void UpLoad(const std::string& path);
  void BeginLoad(BasicResLoader& slot, const std::shared_ptr<LoadParam>& param);
  void OnLoaded(engine::Object* object, const LoadParam& param);
  void SetContent(const std::shared_ptr<ResItem>& item, engine::Object* resource, ResSetParam param);
  void OnResSetted(const ResSetParam& param);
  void TaskOnLoaded(const ResSetParam& param);
  void FreeLoader(const ResSetParam& param);
  void FitLoaderCount();

  LoadTaskBatch& _loadTaskBatch;
  ResCachePool& _cachePool;
  ResUpRICTLoadHelper _upRICTLoads;
  std::vector<BasicResLoader> _brLoaders = std::vector<BasicResLoader>(3);
  size_t _setBRLoaderCount = 3;
};

}  // namespace resources
