// What the scene camera shows, copied into a texture that the owner of this holds. Components of the user interface
// have one each.
#pragma once

#include "engine/graphics/camera.h"
#include "render/frame/camera_capture_bridge.h"

namespace ui {

class SceneCapture {
 public:
  using Record = render::CameraCaptureBridge::Action;

  // False, with an error line, without a scene camera.
  bool FindCamera();
  // From now on `record` copies each picture. It replaces the one before.
  void Begin(int width, int height, Record record);
  // Inside `record`: this picture was the last.
  void EndWithThis() { render::CameraCaptureBridge::AddDelayRemoveCaptureAction(_baseCam.Get(), _action); }
  void Stop() { render::CameraCaptureBridge::RemoveCaptureAction(_baseCam.Get(), _action); }
  // Stops, and frees the texture.
  void Release();

  engine::RenderTarget* Texture() const { return _texture.Get(); }

 private:
  engine::Ref<engine::Camera> _baseCam;
  engine::Ref<engine::RenderTarget> _texture;
  Record _action;
};

}  // namespace ui
