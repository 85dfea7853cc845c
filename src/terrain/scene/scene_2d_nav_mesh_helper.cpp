#include "terrain/scene/scene_2d_nav_mesh_helper.h"

#include <utility>

#include "resources/resources_manager.h"

namespace terrain {

using resources::ResourcesManager;

void Scene2DNavMeshHelper::LoadNavMeshData(const std::string& path) {
  Dispose();
  _navMeshDataPath = path;
  const auto onLoaded = [this](engine::Object* asset, const lua::Any&) { OnNavMeshDataLoaded(asset); };
  _navMeshLoadId = ResourcesManager::instance().Load(path, {}, onLoaded, resources::LoadPriority::High);
}

void Scene2DNavMeshHelper::OnNavMeshDataLoaded(engine::Object* asset) {
  _navMeshLoadId = 0;
  _holdsResource = asset != nullptr;
  if (const auto* data = dynamic_cast<const NavMeshData*>(asset)) _pathFinderHelper.SetNavMeshData(*data);
}

void Scene2DNavMeshHelper::Dispose() {
  _pathFinderHelper.Dispose();
  if (const int32_t id = std::exchange(_navMeshLoadId, 0))
    ResourcesManager::instance().CancelLoad(_navMeshDataPath, id);
  if (std::exchange(_holdsResource, false)) ResourcesManager::instance().DecResRef(_navMeshDataPath);
}

bool Scene2DNavMeshHelper::GetPos(float x, float y, float z, lua::Out<float>& r_x, lua::Out<float>& r_y,
                                  lua::Out<float>& r_z) const {
  using Finder = PathFinderHelper;
  const auto found = _pathFinderHelper.GetNearestPos({x, y, z}, Finder::GroundAreaMask, Finder::onNavDis);
  const Vector3 point = found.value_or(Vector3());
  r_x = point.x;
  r_y = point.y;
  r_z = point.z;
  return found.has_value();
}

int32_t Scene2DNavMeshHelper::GetPath(Vector3 start, Vector3 end, const lua::Table& result) const {
  const auto path = result ? GetPath(start, end) : std::nullopt;
  if (!path) return 0;
  int key = 0;
  for (const Vector3 corner : *path)
    for (const float value : {corner.x, corner.y, corner.z}) result.Set(++key, value);
  return int32_t(path->size());
}

}  // namespace terrain
