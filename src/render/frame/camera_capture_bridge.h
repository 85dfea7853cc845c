// Through which everybody copies what a camera shows. An action is called each time that the camera has been drawn,
// with its picture and a list of commands to add to; it stays until it is removed, by an equal one.
//
// An action may not remove itself while the picture is being copied: it asks to be removed before the next frame.
#pragma once

#include <utility>
#include <vector>

#include "engine/callback.h"
#include "engine/graphics/camera.h"
#include "engine/graphics/command_buffer.h"
#include "engine/graphics/render_context.h"

namespace render {

class CameraCaptureBridge {
 public:
  using Action = engine::Callback<void(const engine::TargetId& picture, engine::CommandBuffer& commands)>;

  static void AddCaptureAction(engine::Camera& camera, const Action& action);
  static void RemoveCaptureAction(engine::Camera* camera, const Action& action);
  static void AddDelayRemoveCaptureAction(engine::Camera* camera, const Action& action);
  // At the start of each frame, before any camera is drawn.
  static void DelayClear();
  // While a pipeline is there.
  static bool enabled() { return engine::Part<engine::RenderContext>().pipeline != nullptr; }

  CameraCaptureBridge();
  ~CameraCaptureBridge();

 private:
  void BeginFrame(engine::RenderContext&, const std::vector<engine::Ref<engine::Camera>>&) { DelayClear(); }
  std::vector<std::pair<engine::Ref<engine::Camera>, Action>> _delayRemove;
};

}  // namespace render
