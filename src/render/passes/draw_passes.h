// The passes that draw what a camera sees: solid and see-through things one after the other, or all in one go.
#pragma once

#include "render/frame/scriptable_render_pass.h"

namespace render {

// From the first to the last number of the render queue.
struct RenderQueueRange {
  int first = 0, last = std::numeric_limits<int>::max();
};
inline constexpr RenderQueueRange AllQueues{}, OpaqueQueues{0, 2500}, TransparentQueues{2501};

// The plain things of every renderer: without a shader pass of their own, and lit ones.
inline const std::vector<std::string> ForwardTags{"SRPDefaultUnlit", "SRPForward", "SRPForwardOnly"};

// Says how objects are drawn, then draws them; through the debug views when one is on.
void DrawVisibleObjects(engine::RenderContext& context, RenderingData& renderingData,
                        const engine::DrawSettings& settings);

class DrawObjectsPass : public ScriptableRenderPass {
 public:
  DrawObjectsPass(const char* profilerTag, bool opaque, RenderPassEvent evt, RenderQueueRange range, uint32_t layerMask,
                  std::vector<std::string> shaderTagIds = ForwardTags);
  void Execute(engine::RenderContext& context, RenderingData& renderingData) override;

 private:
  const char* _profilerTag;
  bool _isOpaque;
  engine::DrawSettings _settings;
};

enum class TransparencySortMode { Default, Perspective, Orthographic, CustomAxis };

// Everything back to front, by whatever distance the game wants.
class DrawEntireObjectsPass : public ScriptableRenderPass {
 public:
  DrawEntireObjectsPass(RenderPassEvent passEvent, TransparencySortMode sortMode, engine::Vector3 sortAxis,
                        uint32_t layerMask, const engine::StencilState& stencilState);
  void Execute(engine::RenderContext& context, RenderingData& renderingData) override;

 private:
  TransparencySortMode _sortMode;
  engine::DrawSettings _settings;
};

class DepthOnlyPass : public ScriptableRenderPass {
 public:
  DepthOnlyPass(RenderPassEvent evt, RenderQueueRange range, uint32_t layerMask);
  void Setup(const RTHandle& depthAttachmentHandle) { _destination = depthAttachmentHandle; }
  void OnCameraSetup(engine::CommandBuffer&, RenderingData&) override;
  void Execute(engine::RenderContext& context, RenderingData& renderingData) override;

 private:
  RTHandle _destination;
  engine::DrawSettings _settings;
};

class DrawSkyboxPass : public ScriptableRenderPass {
 public:
  explicit DrawSkyboxPass(RenderPassEvent evt);
  void Execute(engine::RenderContext& context, RenderingData& renderingData) override;
};

class InvokeOnRenderObjectCallbackPass : public ScriptableRenderPass {
 public:
  explicit InvokeOnRenderObjectCallbackPass(RenderPassEvent evt);
  void Execute(engine::RenderContext& context, RenderingData& renderingData) override;
};

}  // namespace render
