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
      .members<&ResourcesManager::SimpleLoad, &ResourcesManager::CancelLoad, &ResourcesManager::CheckResIsReady,
               &ResourcesManager::AddResRef>()
      .fn<&ResourcesManager::DecResRef>("DecResRef", false)
      .members<&ResourcesManager::CleanUp, &ResourcesManager::ClearAll, &ResourcesManager::ReqGC,
               &ResourcesManager::SetMaxLoadNum, &ResourcesManager::Update>();

  r.cls<ObjectPoolManager>("GameEngine.ResourcesNS.ObjectPoolManager")
      .members<&ObjectPoolManager::GetInstance>()
      .fn<&ObjectPoolManager::GetPool>("GetPool", true)
      .members<&ObjectPoolManager::TryGetPool, &ObjectPoolManager::ClearAllPool,
               &ObjectPoolManager::AllPoolTryToReduceToMinCapacity, &ObjectPoolManager::ChangePoolCleanIntervalByTag,
               &ObjectPoolManager::Update>();
  r.cls<ObjectPool>("GameEngine.ResourcesNS.ObjectPool")
      .members<&ObjectPool::PopGameObject, &ObjectPool::PushGameObject, &ObjectPool::PopEngineObject,
               &ObjectPool::PushEngineObject, &ObjectPool::Clear, &ObjectPool::capacity, &ObjectPool::min_capacity,
               &ObjectPool::clean_pool_interval, &ObjectPool::res_path, &ObjectPool::tag>();

  r.enumeration<InstPriority>("GameEngine.ResourcesNS.InstPriority");
  r.cls<ObjectInstanceManager>("GameEngine.ResourcesNS.ObjectInstanceManager")
      .members<&ObjectInstanceManager::GetInstance, &ObjectInstanceManager::GetCreator,
               &ObjectInstanceManager::ClearAll, &ObjectInstanceManager::Update,
               &ObjectInstanceManager::AdjustCreatorScore>();
  r.cls<ObjectCreator>("GameEngine.ResourcesNS.ObjectCreator")
      .fn<&ObjectCreator::AddInstRequest>("AddInstRequest", Any(), InstPriority::Normal)
      .members<&ObjectCreator::Clear, &ObjectCreator::Prepare, &ObjectCreator::RemoveInstRequest,
               &ObjectCreator::Update, &ObjectCreator::max_score>();
}

}  // namespace resources
