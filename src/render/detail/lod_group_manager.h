// Chooses how much detail each enabled `MiniLODGroup` shows. The pipeline asks for it before it culls for a camera:
//
//   LODGroupManager& manager = LODGroupManager::instance();
//   if (manager.ShouldUpdate(camera)) manager.UpdateLODGroupStates(camera);
#pragma once

#include <cstdint>
#include <unordered_map>
#include <vector>

#include "engine/graphics/camera.h"
#include "engine/parts.h"
#include "render/detail/mini_lod_group.h"

namespace render {

class LODGroupManager {
 public:
  static LODGroupManager& instance() { return engine::Part<LODGroupManager>(); }
  // The finest level that any group may use: for weak devices. A group with fewer levels shows its finest one.
  static int32_t& runtimeMaxLODLevel() { return instance()._runtimeMaxLODLevel; }
  static constexpr double cullInterval = 0.066;  // of real time, for each camera

  void SetLODGroup(MiniLODGroup& group) { _lodGroupSet.emplace_back(&group); }
  bool RemoveLODGroup(const MiniLODGroup& group);

  bool ShouldUpdate(const engine::Camera& camera);
  // A group has one level for all cameras: the last one's choice stands.
  void UpdateLODGroupStates(const engine::Camera& camera);

 private:
  std::vector<engine::Ref<MiniLODGroup>> _lodGroupSet;
  std::unordered_map<int, double> _lastCullTimes;  // by the camera's instance id
  int32_t _runtimeMaxLODLevel = 0;
};

// How much of the screen's height something takes.
class LODGroupExtensions {
 public:
  static float GetRelativeHeight(const MiniLODGroup& group, const engine::Camera& camera);
  static float DistanceToRelativeHeight(const engine::Camera& camera, float distance, float size);
};

}  // namespace render
