// Draws the cameras of a frame: sorts them, builds the automatic stack of overlays, and has each base drawn by its
// renderer, with its overlays on top. A frame that nobody looks at costs next to nothing.
//
// A camera may be drawn in the middle of another one's drawing, by `Camera::Render`: it finds the pipeline as if it
// were alone, and the outer one goes on as if nothing had happened.
#pragma once

#include <memory>
#include <span>
#include <vector>

#include "render/frame/mini_additional_camera_data.h"

namespace render {

class MiniRenderPipeline : public engine::RenderPipeline {
 public:
  using Cameras = std::vector<engine::Ref<engine::Camera>>;

  explicit MiniRenderPipeline(MiniRenderPipelineAsset& asset);
  ~MiniRenderPipeline() override;

  void Render(engine::RenderContext& context, const Cameras& cameras) override;

  // How many lights beside the main one shaders can get.
  static int maxVisibleAdditionalLights();
  static bool IsGameCamera(const engine::Camera& camera) {
    return camera.cameraType == engine::CameraType::Game || camera.cameraType == engine::CameraType::Vr;
  }
  // By whole numbers of depth; those of equal depth stay as they are.
  static void SortCameras(Cameras& cameras);

  // The records of one camera: camera_setup.cpp.
  static void InitializeCameraData(engine::Camera& camera, const MiniAdditionalCameraData* additional,
                                   CameraData& cameraData);
  static void InitializeStackedCameraData(engine::Camera& baseCamera, const MiniAdditionalCameraData* additional,
                                          CameraData& cameraData);
  static void InitializeAdditionalCameraData(engine::Camera& camera, const MiniAdditionalCameraData* additional,
                                             bool overlayUIRendering, bool resolveFinalTarget, CameraData& cameraData);
  static engine::TargetDescriptor CreateRenderTextureDescriptor(const engine::Camera& camera, float renderScale,
                                                                bool isHdrEnabled, int msaaSamples, bool needsAlpha);
  static engine::PixelFormat MakeRenderTextureGraphicsFormat(bool isHdrEnabled, bool needsAlpha);
  static void InitializeRenderingData(const MiniRenderPipelineAsset& settings, RenderingData& renderingData);
  static int GetMainLightIndex(const MiniRenderPipelineAsset& settings,
                               std::span<const engine::VisibleLight> visibleLights);

 private:
  struct Run;
  void HandleCamerasInPipeline(Run& run);
  void RenderCameraStack(Run& run, engine::Camera& baseCamera);
  void RenderStandalone(Run& run, engine::Camera& camera, MiniAdditionalCameraData* additional,
                        bool overlayUIRendering);
  void RenderSingleCamera(Run& run, CameraData& cameraData, bool anyPostProcessingEnabled,
                          bool anyRenderFeatherEnabled);
  static void UpdateVolumeFramework(engine::Camera& camera, MiniAdditionalCameraData* additional);
  static void SetupPerFrameShaderConstants(engine::RenderContext& context);

  engine::Ref<MiniRenderPipelineAsset> _pipelineAsset;
  std::shared_ptr<CameraStack> _overlayCamerasInPipeline =
      std::make_shared<CameraStack>();  // of all that stack by themselves
  engine::CommandBuffer _commands;
};

}  // namespace render
