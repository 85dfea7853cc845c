// The passes that carry a finished picture, or its depth, from one texture to another, and to whoever waits for a copy.
#pragma once

#include "render/frame/scriptable_render_pass.h"

namespace render {

enum class Downsampling { None, _2xBilinear, _4xBilinear };

// What lies behind see-through things, for the shaders that bend it.
class ColorCopyPass : public ScriptableRenderPass {
 public:
  ColorCopyPass(RenderPassEvent passEvent, engine::Ref<engine::Material> samplingMaterial);
  void Setup(const RTHandle& source, const RTHandle& destination, Downsampling downsampling);
  static void ConfigureDescriptor(Downsampling downsampling, engine::TargetDescriptor& descriptor,
                                  engine::FilterMode& filterMode);

  void OnCameraSetup(engine::CommandBuffer& cmd, RenderingData& renderingData) override;
  void Execute(engine::RenderContext& context, RenderingData& renderingData) override;

 private:
  engine::Ref<engine::Material> _copyColorMaterial;
  RTHandle _source, _destination;
  Downsampling _downsamplingMethod = Downsampling::None;  // the destination's size alone does it
};

class DepthCopyPass : public ScriptableRenderPass {
 public:
  DepthCopyPass(RenderPassEvent evt, engine::Ref<engine::Material> copyDepthMaterial, bool shouldClear,
                bool copyToDepth);
  void Setup(const RTHandle& source, const RTHandle& destination);

  void OnCameraSetup(engine::CommandBuffer& cmd, RenderingData& renderingData) override;
  void Execute(engine::RenderContext& context, RenderingData& renderingData) override;

  bool copyToDepth = false;  // as depth, not as a colour

 private:
  engine::Ref<engine::Material> _copyDepthMaterial;
  RTHandle _source, _destination;
  bool _shouldClear = false;
};

class FinalBlitPass : public ScriptableRenderPass {
 public:
  FinalBlitPass(RenderPassEvent evt, engine::Ref<engine::Material> blitMaterial);
  void Setup(const RTHandle& colorHandle, const RTHandle& targetHandle);
  void Execute(engine::RenderContext& context, RenderingData& renderingData) override;

 private:
  engine::Ref<engine::Material> _blitMaterial;
  RTHandle _source, _cameraTargetHandle;
};

// Calls whoever waits for a copy of the camera's picture.
class CapturePass : public ScriptableRenderPass {
 public:
  explicit CapturePass(RenderPassEvent evt);
  void Setup(const RTHandle& colorHandle) { _cameraColorHandle = colorHandle; }
  void Execute(engine::RenderContext& context, RenderingData& renderingData) override;

 private:
  RTHandle _cameraColorHandle;
};

}  // namespace render
