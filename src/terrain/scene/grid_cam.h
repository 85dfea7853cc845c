// Sits on the scene camera and tells the grid scene which cells the camera is over.
#pragma once

#include <limits>

#include "engine/scene/component.h"
#include "lua/convert.h"
#include "terrain/scene/grid_scene_ctrl.h"

namespace terrain {

class GridCam : public engine::Component {
 public:
  static void Fields(auto& f) { engine::List<&GridCam::lookArea>(f); }

  int32_t gridX = 0, gridY = 0;  // the cell that it is over
  LookArea gridOffset;           // what it shows around it
  int32_t lookArea = 1;          // cells to each side

  // For the next change of the window only.
  void SetCallback(GridSceneCtrl::Finished highCallback, GridSceneCtrl::Finished allCallback);

  // Where the camera is now, and the window around it. True when that differs from what is shown; a camera that stands
  // still is only looked at when forced.
  bool GetLookGrid(int32_t settingLookArea, bool forceUpdate, lua::Out<int32_t>& lookGridX,
                   lua::Out<int32_t>& lookGridY, lua::Out<LookArea>& centerOffset);

  void OnEnable() override;
  void OnFrame() override;

 private:
  static constexpr float never = -std::numeric_limits<float>::infinity();

  GridSceneCtrl::Finished _abLoadHighFinishCallback, _abLoadAllFinishCallback;
  engine::Vector3 _camGenRootLocalPosPre{never, never, never};  // in the space of the scene's root
};

}  // namespace terrain
