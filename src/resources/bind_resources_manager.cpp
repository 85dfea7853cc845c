#include "resources/bindings.h"
#include "resources/object_creator.h"
#include "resources/object_pool.h"
#include "resources/resources_manager.h"

namespace resources {

void BindResourcesManager(lua::Registry& r) {
  using lua::Any;
  r.enumeration<LoadPriority>("GameEngine.ResourcesNS.LoadPriority",
                              {{"Highest", LoadPriority::Highest},
                               {"High", LoadPriority::High},
                               {"Normal", LoadPriority::Normal},
                               {"Low", LoadPriority::Low},
                               {"Lowest", LoadPriority::Lowest}});
  r.cls<ResourcesManager>("GameEngine.ResourcesNS.ResourcesManager")
      .prop<&ResourcesManager::instance>("instance")
      .fn<&ResourcesManager::Load>("Load", LoadPriority::Normal, false, false)
      .fn<&ResourcesManager::SimpleLoad>("SimpleLoad")
      .fn<&ResourcesManager::CancelLoad>("CancelLoad")
      .fn<&ResourcesManager::CheckResIsReady>("CheckResIsReady")
      .fn<&ResourcesManager::AddResRef>("AddResRef")
      .fn<&ResourcesManager::DecResRef>("DecResRef", false)
      .fn<&ResourcesManager::CleanUp>("CleanUp")
      .fn<&ResourcesManager::ClearAll>("ClearAll")
      .fn<&ResourcesManager::ReqGC>("ReqGC")
      .fn<&ResourcesManager::SetMaxLoadNum>("SetMaxLoadNum")
      .fn<&ResourcesManager::Update>("Update");

  r.cls<ObjectPoolManager>("GameEngine.ResourcesNS.ObjectPoolManager")
      .fn<&ObjectPoolManager::GetInstance>("GetInstance")
      .fn<&ObjectPoolManager::GetPool>("GetPool", true)
      .fn<&ObjectPoolManager::TryGetPool>("TryGetPool")
      .fn<&ObjectPoolManager::ClearAllPool>("ClearAllPool")
      .fn<&ObjectPoolManager::AllPoolTryToReduceToMinCapacity>("AllPoolTryToReduceToMinCapacity")
      .fn<&ObjectPoolManager::ChangePoolCleanIntervalByTag>("ChangePoolCleanIntervalByTag")
      .fn<&ObjectPoolManager::Update>("Update");
  r.cls<ObjectPool>("GameEngine.ResourcesNS.ObjectPool")
      .fn<&ObjectPool::PopGameObject>("PopGameObject")
      .fn<&ObjectPool::PushGameObject>("PushGameObject")
      .fn<&ObjectPool::PopEngineObject>("PopEngineObject")
      .fn<&ObjectPool::PushEngineObject>("PushEngineObject")
      .fn<&ObjectPool::Clear>("Clear")
      .prop<&ObjectPool::capacity>("capacity")
      .prop<&ObjectPool::min_capacity>("min_capacity")
      .prop<&ObjectPool::clean_pool_interval>("clean_pool_interval")
      .prop<&ObjectPool::res_path>("res_path")
      .prop<&ObjectPool::tag>("tag");

  r.enumeration<InstPriority>("GameEngine.ResourcesNS.InstPriority",
                              {{"Highest", InstPriority::Highest},
                               {"High", InstPriority::High},
                               {"Normal", InstPriority::Normal},
                               {"Low", InstPriority::Low},
                               {"Lowest", InstPriority::Lowest}});
  r.cls<ObjectInstanceManager>("GameEngine.ResourcesNS.ObjectInstanceManager")
      .fn<&ObjectInstanceManager::GetInstance>("GetInstance")
      .fn<&ObjectInstanceManager::GetCreator>("GetCreator")
      .fn<&ObjectInstanceManager::ClearAll>("ClearAll")
      .fn<&ObjectInstanceManager::Update>("Update")
      .fn<&ObjectInstanceManager::AdjustCreatorScore>("AdjustCreatorScore");
  r.cls<ObjectCreator>("GameEngine.ResourcesNS.ObjectCreator")
      .fn<&ObjectCreator::AddInstRequest>("AddInstRequest", Any(), InstPriority::Normal)
      .fn<&ObjectCreator::Clear>("Clear")
      .fn<&ObjectCreator::Prepare>("Prepare")
      .fn<&ObjectCreator::RemoveInstRequest>("RemoveInstRequest")
      .fn<&ObjectCreator::Update>("Update")
      .prop<&ObjectCreator::max_score>("max_score");
}

}  // namespace resources
