#include "terrain/scene/path_finder_helper.h"

#include "core/scene/layer_type.h"
#include "engine/colliders/collider.h"

namespace terrain {

using core::LayerType;
using engine::Vector3;

std::optional<Vector3> PathFinderHelper::GetNearestPos(Vector3 point, int32_t areaMask, float maxDis) const {
  return _mesh ? _mesh->Nearest(point, areaMask, maxDis) : std::nullopt;
}

std::optional<Vector3> PathFinderHelper::GetOnNavmeshPosByXZ(Vector3 origin, int32_t areaMask, float maxDis) const {
  if (!_mesh) return std::nullopt;
  const float height = 2 * _mesh->SourceBounds().extents.y;
  const engine::Ray down{origin + Vector3{0, height, 0}, {0, -1, 0}};
  const auto ground = engine::Raycast(down, uint32_t(LayerType::GetLayerMask(LayerType::LAYER_WALKABLE)));
  return GetNearestPos(ground ? ground->point : origin, areaMask, maxDis);
}

bool PathFinderHelper::IsWalkable(Vector3 point, float ignoreDis) const {
  return GetNearestPos(point, GroundAreaMask, ignoreDis).has_value();
}

std::optional<std::vector<Vector3>> PathFinderHelper::CalculatePath(Vector3 begin, Vector3 end,
                                                                    int32_t areaMask) const {
  const auto from = GetOnNavmeshPosByXZ(begin, areaMask, onNavDis);
  const auto to = GetOnNavmeshPosByXZ(end, areaMask, onNavDis);
  if (!from || !to) return std::nullopt;
  auto path = _mesh->FindPath(*from, *to, areaMask);
  if (!path) return std::nullopt;
  path->erase(path->begin());
  for (Vector3& corner : *path) corner.y = 0;
  return path;
}

}  // namespace terrain
