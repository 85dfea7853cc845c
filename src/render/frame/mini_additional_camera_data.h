// What the pipeline reads from a camera's object beside the camera itself: whether it is a base, which owns its
// picture, or an overlay, which overlays are drawn on top of it, and what is done for it.
#pragma once

#include <memory>
#include <vector>

#include "engine/graphics/camera.h"
#include "engine/scene/game_object.h"
#include "render/frame/mini_render_pipeline_asset.h"
#include "render/post/volume.h"

namespace render {

// Shared: who holds the list, be it a script, changes what the pipeline draws.
struct CameraStack : std::vector<engine::Ref<engine::Camera>> {
  using vector::vector, vector::operator=;
};

class MiniAdditionalCameraData : public engine::Component {
 public:
  static void Fields(auto& f) {
    using Data = MiniAdditionalCameraData;
    engine::List<&Data::renderType, &Data::isUICamera, &Data::autoCameraStack>(f);
    f("cameras", &Data::_storedCameras);
    engine::List<&Data::_rendererIndex, &Data::renderShadows, &Data::volumeLayerMask, &Data::volumeTrigger,
                 &Data::volumeFrameworkUpdateMode, &Data::renderFeathering, &Data::renderPostProcessing,
                 &Data::_clearDepth>(f);
  }

  CameraRenderType renderType = CameraRenderType::Base;
  bool isUICamera = false;       // an overlay that no stack has drawn is drawn alone
  bool autoCameraStack = false;  // the pipeline fills the stack anew each frame
  std::shared_ptr<CameraStack> autoStackCameras = std::make_shared<CameraStack>();
  bool renderShadows = true;
  uint32_t volumeLayerMask = 1;
  engine::Ref<engine::Transform> volumeTrigger;  // none = where the camera stands
  VolumeFrameworkUpdateMode volumeFrameworkUpdateMode = VolumeFrameworkUpdateMode::UsePipelineSettings;
  bool renderFeathering = false;      // the renderer's features add their passes
  bool renderPostProcessing = false;  // in a stack the base's switch counts
  bool haveBeenRendered = false;      // by a stack, in this frame

  bool clearDepth() const { return _clearDepth; }
  engine::Camera* camera() const { return Owner().GetComponent<engine::Camera>(); }

  // Null for an overlay.
  std::shared_ptr<CameraStack> cameraStack() const {
    if (renderType != CameraRenderType::Base) return nullptr;
    return autoCameraStack ? autoStackCameras : _cameras;
  }
  // Drops cameras that are gone.
  void UpdateCameraStack() { std::erase_if(*_cameras, [](const auto& camera) { return !camera; }); }
  // Null without a pipeline of this kind.
  std::shared_ptr<ScriptableRenderer> scriptableRenderer() const;

  bool requiresVolumeFrameworkUpdate() const;
  // Its own, when scripts decide when volumes are blended.
  VolumeStack* volumeStack() const { return _volumeStack.get(); }
  VolumeStack& GetOrCreateVolumeStack();
  void DestroyVolumeStack();

  void OnFieldsChanged() override { *_cameras = _storedCameras; }
  void BeforeFieldsAreRead() const { _storedCameras = *_cameras; }
  void OnDestroy() override { DestroyVolumeStack(); }

 private:
  std::shared_ptr<CameraStack> _cameras = std::make_shared<CameraStack>();
  mutable std::vector<engine::Ref<engine::Camera>> _storedCameras;  // as content and copies see it
  int _rendererIndex = -1;
  bool _clearDepth = true;
  std::unique_ptr<VolumeStack> _volumeStack;
};

// How a light's shadows differ from what the pipeline's settings say.
class MiniAdditionalLightData : public engine::Component {
 public:
  static void Fields(auto& f) {
    engine::List<&MiniAdditionalLightData::usePipelineSettings, &MiniAdditionalLightData::softShadowQuality>(f);
  }
  bool usePipelineSettings = true;
  SoftShadowQuality softShadowQuality = SoftShadowQuality::UsePipelineSettings;
};

struct CameraExtensions {
  // Made when the camera has none.
  static MiniAdditionalCameraData& GetMiniAdditionalCameraData(engine::Camera& camera);
  static std::pair<uint32_t, const engine::Transform*> GetVolumeLayerMaskAndTrigger(
      const engine::Camera& camera, const MiniAdditionalCameraData* cameraData);
  // Blends the volumes into the camera's own stack; nothing for one that gets them each frame.
  static void UpdateVolumeStack(engine::Camera& camera, MiniAdditionalCameraData& cameraData);
};

}  // namespace render
