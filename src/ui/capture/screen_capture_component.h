// Takes one picture of a camera at a time, into a texture that whoever gets it frees. `ScreenCaptureHelper` has one.
#pragma once

#include "engine/scene/component.h"
#include "render/frame/camera_capture_bridge.h"

namespace ui {

class ScreenCaptureComponent : public engine::Component {
 public:
  enum class CaptureType : int32_t { stop = 1, start, done, interrupt };

  using Callback = engine::Callback<void(engine::RenderTarget* texture)>;

  void SetCamera(engine::Camera* camera) { cam = camera; }
  void SetCallback(Callback cb) { callback = std::move(cb); }
  void SetWidthAndHeight(int32_t w, int32_t h);
  // The pixel at (u, v) takes the camera's picture at (u, v) * scale + offset.
  void SetScaleAndOffset(engine::Vector2 newScale, engine::Vector2 newOffset);

  // The picture comes with the camera's next one; `callback` gets it in the frame after. False when there is no camera
  // or no such size.
  bool StartCapture();
  // `callback` isn't called.
  void StopCapture();
  // Null when the size is none.
  engine::RenderTarget* GetRenderTexture() const;

  engine::Ref<engine::Camera> cam;  // the first one, until another is set
  Callback callback;
  engine::Callback<void()> interrupted;  // called in place of `callback` when the picture will never come
  int32_t width = 0, height = 0;    // those of the screen
  engine::Vector2 scale{1, 1}, offset;
  CaptureType captureFlag = CaptureType::stop;

  void OnCreate() override;
  void OnFrame() override;
  void OnDisable() override { StopCapture(); }

 private:
  void AddCaptureCommands(const engine::TargetId& picture, engine::CommandBuffer& commands);
  engine::Ref<engine::RenderTarget> _texture;
  engine::Ref<engine::Camera> _captured;
};

}  // namespace ui
