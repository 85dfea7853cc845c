#include "terrain/bindings.h"
#include "terrain/scene/grid_cam.h"
#include "terrain/scene/grid_scene_ctrl.h"

namespace terrain {

void BindGridScene(lua::Registry& registry) {
  using Ctrl = GridSceneCtrl;
  registry.cls<GridMapDataAsset>("GridMapDataAsset");
  registry.cls<Ctrl>("GridSceneCtrl")
      .prop<&Ctrl::Instance>("Instance")
      .members<&Ctrl::SetSceneRoot, &Ctrl::SetGridMapDataAsset, &Ctrl::UpdateFilterSetting,
               &Ctrl::SetCurrentLookCenter, &Ctrl::SetForceUpdate, &Ctrl::GetHungGo, &Ctrl::GetWorldToLocalMatrix,
               &Ctrl::ClearMapData, &Ctrl::Destroy>()
      .prop<&Ctrl::Init>("Init")
      .prop<&Ctrl::GridSizeX>("GridSizeX")
      .prop<&Ctrl::GridSizeY>("GridSizeY")
      .prop<&Ctrl::GridCountX>("GridCountX")
      .prop<&Ctrl::GridCountY>("GridCountY")
      .prop<&Ctrl::GridMapBoundary>("GridMapBoundary")
      .prop<&Ctrl::LookCenterX>("LookCenterX")
      .prop<&Ctrl::LookCenterY>("LookCenterY")
      .prop<&Ctrl::LookAreaOffset>("LookAreaOffset")
      .prop<&Ctrl::ForceUpdate>("ForceUpdate");
  registry.cls<GridCam, engine::Component>()
      .members<&GridCam::GetLookGrid, &GridCam::SetCallback, &GridCam::gridX, &GridCam::gridY, &GridCam::gridOffset,
               &GridCam::lookArea>();
}

}  // namespace terrain
