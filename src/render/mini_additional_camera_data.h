// What the pipeline reads from a camera's object beside the camera itself: whether it is a base, which owns its
// picture, or an overlay, and which overlays are drawn on top of it.
#pragma once

#include <memory>
#include <vector>

#include "engine/graphics/camera.h"
#include "engine/scene/component.h"

namespace render {

enum class CameraRenderType { Base, Overlay };

// Shared: who holds the list, be it a script, changes what the pipeline draws.
struct CameraStack : std::vector<engine::Ref<engine::Camera>> {
  using vector::vector, vector::operator=;
};

class MiniAdditionalCameraData : public engine::Component {
 public:
  static void Fields(auto& f) {
    f("renderType", &MiniAdditionalCameraData::renderType);
    f("autoCameraStack", &MiniAdditionalCameraData::autoCameraStack);
    f("cameras", &MiniAdditionalCameraData::_storedCameras);
  }

  CameraRenderType renderType = CameraRenderType::Base;
  bool autoCameraStack = false;  // the pipeline fills the stack anew each frame
  std::shared_ptr<CameraStack> autoStackCameras = std::make_shared<CameraStack>();

  // Null for an overlay.
  std::shared_ptr<CameraStack> cameraStack() const {
    if (renderType != CameraRenderType::Base) return nullptr;
    return autoCameraStack ? autoStackCameras : _cameras;
  }

  void OnFieldsChanged() override { *_cameras = _storedCameras; }
  void BeforeFieldsAreRead() const { _storedCameras = *_cameras; }

 private:
  std::shared_ptr<CameraStack> _cameras = std::make_shared<CameraStack>();
  mutable std::vector<engine::Ref<engine::Camera>> _storedCameras;  // as content and copies see it
};

}  // namespace render
