// Finds ways over one navigation mesh. Points may lie above or below the ground: they are dropped onto the colliders of
// the layer "Walkable", then moved to the mesh.
#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "terrain/scene/nav_mesh.h"

namespace terrain {

class PathFinderHelper {
 public:
  static constexpr int32_t SafeAreaMask = AreaType::Mask(AreaType::Area_Safe);
  static constexpr int32_t GroundAreaMask = SafeAreaMask | AreaType::Mask(AreaType::Area_Walkable);
  static constexpr int32_t FlyAreaMask = GroundAreaMask | AreaType::Mask(AreaType::Area_Flyable);
  static constexpr float onNavDis = 30;  // how far a point may be moved

  void SetNavMeshData(const NavMeshData& data) { _mesh = std::make_unique<NavMesh>(data); }
  bool IsValid() const { return _mesh != nullptr; }
  void Dispose() { _mesh.reset(); }

  std::optional<engine::Vector3> GetNearestPos(engine::Vector3 point, int32_t areaMask, float maxDis) const;
  std::optional<engine::Vector3> GetOnNavmeshPosByXZ(engine::Vector3 origin, int32_t areaMask, float maxDis) const;
  bool IsWalkable(engine::Vector3 point, float ignoreDis) const;

  // The corners of the way behind its start, at height 0. It may end before the goal.
  std::optional<std::vector<engine::Vector3>> CalculatePath(engine::Vector3 begin, engine::Vector3 end,
                                                            int32_t areaMask = GroundAreaMask) const;

 private:
  std::unique_ptr<NavMesh> _mesh;
};

}  // namespace terrain
