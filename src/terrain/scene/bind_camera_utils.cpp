#include "terrain/bindings.h"
#include "terrain/scene/camera_utils.h"

namespace terrain {

void BindCameraUtils(lua::Registry& registry) {
  registry.cls<CameraUtils>("GameEngine.Utils.CameraUtils")
      .members<&CameraUtils::Clear, &CameraUtils::GetCurBaseCameraStack, &CameraUtils::GetSceneCamera,
               &CameraUtils::GetSceneCameraGo, &CameraUtils::GetUICamera, &CameraUtils::GetUICameraGo,
               &CameraUtils::GetUICameraAddData, &CameraUtils::SetSceneCameraOrthCullMatrix,
               &CameraUtils::ResetSceneCameraCullMatrix, &CameraUtils::SetScaneCameraActive>();
}

}  // namespace terrain
