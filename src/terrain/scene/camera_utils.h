// Where everybody finds the game's two cameras, on the objects "GameSceneCamera" and "UICamera". Each is looked up
// once, and again when it was destroyed; null when there is none.
#pragma once

#include <memory>

#include "engine/graphics/camera.h"
#include "engine/parts.h"
#include "engine/scene/game_object.h"
#include "render/frame/mini_additional_camera_data.h"

namespace terrain {

class CameraUtils {
 public:
  static engine::GameObject* GetSceneCameraGo() { return Its()._scene.GetGo(); }
  static engine::Camera* GetSceneCamera() { return Its()._scene.GetCamera(); }
  static render::MiniAdditionalCameraData* GetSceneCameraAddData() { return Its()._scene.GetAddData(); }

  static engine::GameObject* GetUICameraGo() { return Its()._ui.GetGo(); }
  static engine::Camera* GetUICamera() { return Its()._ui.GetCamera(); }
  static render::MiniAdditionalCameraData* GetUICameraAddData() { return Its()._ui.GetAddData(); }

  // The cameras drawn on top of the scene's: what is added here is drawn. The same list until `Clear`, even when the
  // scene camera is another one by then.
  static std::shared_ptr<render::CameraStack> GetSceneCameraStack();
  static std::shared_ptr<render::CameraStack> GetCurBaseCameraStack() { return GetSceneCameraStack(); }

  static void SetScaneCameraActive(bool active);
  // The object that was last switched on or off.
  static engine::GameObject* GetCurBaseCameraGo() { return Its()._goCurBaseCamera.Get(); }

  // Keeps things slightly outside the view from being left out, until the reset.
  static void SetSceneCameraOrthCullMatrix();
  static void ResetSceneCameraCullMatrix();

  // What the scene camera sees at that point of the screen, in pixels; (0, 0, 0) when there is nothing to hit.
  static engine::Vector3 GetWorldHitPosition(float x, float y);
  // How the scene camera would have to turn to look at the point, and how far it is: (pitch, yaw, distance).
  static engine::Vector3 GetCameraDistAngle(engine::Vector3 point);

  static void Clear() { Its() = {}; }

 private:
  struct Known {
    const char* name;
    engine::Ref<engine::GameObject> go;
    engine::Ref<engine::Camera> camera;
    engine::Ref<render::MiniAdditionalCameraData> addData;

    engine::GameObject* GetGo();
    engine::Camera* GetCamera();
    render::MiniAdditionalCameraData* GetAddData();
  };
  static CameraUtils& Its() { return engine::Part<CameraUtils>(); }

  Known _scene{"GameSceneCamera"}, _ui{"UICamera"};
  std::shared_ptr<render::CameraStack> _sceneCameraStack;
  engine::Ref<engine::GameObject> _goCurBaseCamera;
};

}  // namespace terrain
