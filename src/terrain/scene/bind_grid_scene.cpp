#include "core/script/script_paths.h"
#include "terrain/bindings.h"
#include "terrain/scene/grid_cam.h"
#include "terrain/scene/grid_scene_ctrl.h"

namespace terrain {

void BindGridScene(lua::Registry& registry) {
  using Ctrl = GridSceneCtrl;
  registry.cls<engine::Matrix4x4>(core::paths::Matrix4x4).fn<&engine::Matrix4x4::Point>("MultiplyPoint");
  registry.cls<GridMapDataAsset>(core::paths::GridMapDataAsset);
  registry.cls<Ctrl>(core::paths::GridSceneCtrl)
      .prop<&Ctrl::Instance>("Instance")
      .fn<&Ctrl::SetSceneRoot>("SetSceneRoot")
      .fn<&Ctrl::SetGridMapDataAsset>("SetGridMapDataAsset")
      .fn<&Ctrl::UpdateFilterSetting>("UpdateFilterSetting")
      .fn<&Ctrl::SetCurrentLookCenter>("SetCurrentLookCenter")
      .fn<&Ctrl::SetForceUpdate>("SetForceUpdate")
      .fn<&Ctrl::GetHungGo>("GetHungGo")
      .fn<&Ctrl::GetWorldToLocalMatrix>("GetWorldToLocalMatrix")
      .fn<&Ctrl::ClearMapData>("ClearMapData")
      .fn<&Ctrl::Destroy>("Destroy")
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
  registry.cls<GridCam, engine::Component>(core::paths::GridCam)
      .fn<&GridCam::GetLookGrid>("GetLookGrid")
      .fn<&GridCam::SetCallback>("SetCallback")
      .prop<&GridCam::gridX>("gridX")
      .prop<&GridCam::gridY>("gridY")
      .prop<&GridCam::gridOffset>("gridOffset")
      .prop<&GridCam::lookArea>("lookArea");
}

}  // namespace terrain
