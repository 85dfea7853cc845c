// Through which scripts give objects levels of detail, without an author's work: the device builds coarser meshes.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "engine/scene/game_object.h"

namespace render {

class MiniLODAssistant {
 public:
  using Objects = std::vector<engine::Ref<engine::GameObject>>;

  // Each level gets a lower share of points than the one before. What is ignored keeps its meshes.
  static void QuickCreateLODGroup(engine::GameObject& object, std::optional<Objects> ignored = {});
  // Builds the meshes anew.
  static void RefreshLODGroup(engine::GameObject& object);

  static void SetLOGGroupMaxLODLevel(int32_t level);
  static int32_t GetLOGGroupMaxLODLevel();
};

}  // namespace render
