#include "core/script/script_paths.h"
#include "terrain/bindings.h"
#include "terrain/scene/camera_utils.h"

namespace terrain {

void BindCameraUtils(lua::Registry& registry) {
  registry.cls<CameraUtils>(core::paths::CameraUtils)
      .fn<&CameraUtils::Clear>("Clear")
      .fn<&CameraUtils::GetCurBaseCameraStack>("GetCurBaseCameraStack")
      .fn<&CameraUtils::GetSceneCamera>("GetSceneCamera")
      .fn<&CameraUtils::GetSceneCameraGo>("GetSceneCameraGo")
      .fn<&CameraUtils::GetUICamera>("GetUICamera")
      .fn<&CameraUtils::GetUICameraGo>("GetUICameraGo")
      .fn<&CameraUtils::GetUICameraAddData>("GetUICameraAddData")
      .fn<&CameraUtils::SetSceneCameraOrthCullMatrix>("SetSceneCameraOrthCullMatrix")
      .fn<&CameraUtils::ResetSceneCameraCullMatrix>("ResetSceneCameraCullMatrix")
      .fn<&CameraUtils::SetScaneCameraActive>("SetScaneCameraActive");
}

}  // namespace terrain
