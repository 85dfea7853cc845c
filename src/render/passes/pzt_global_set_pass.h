// Publishes, at the start of each camera, a second projection with a field of view of its own, and where the scene lies
// that is cut into a grid. Others leave the values here; they stay from frame to frame.
#pragma once

#include "engine/parts.h"
#include "render/frame/scriptable_render_pass.h"

namespace render {

class PZTGlobalSetPass : public ScriptableRenderPass {
 public:
  explicit PZTGlobalSetPass(bool enabled) : _enabled(enabled) { name = "PZTGlobalSetPass"; }
  bool Setup() const { return _enabled; }
  void Execute(engine::RenderContext& context, RenderingData& renderingData) override;

  // From bottom to top, in degrees.
  static float& cameraFieldOfView() { return Its().cameraFieldOfView; }
  // Of the scene that is cut into a grid: into its root's space, its boundary, and its mask.
  static engine::Matrix4x4& globalToGridMapLocal() { return Its().globalToGridMapLocal; }
  static engine::Vector4& gridMapBoundary() { return Its().gridMapBoundary; }
  static engine::Ref<engine::Texture>& gridMapGlobalMask() { return Its().gridMapGlobalMask; }
  static void Reset() { Its() = {}; }

 private:
  struct Values {
    float cameraFieldOfView = 60;
    engine::Matrix4x4 globalToGridMapLocal;
    engine::Vector4 gridMapBoundary{1, 1, 1, 1};
    engine::Ref<engine::Texture> gridMapGlobalMask;
  };
  static Values& Its() { return engine::Part<Values>(); }
  const bool _enabled;
};

struct PZTFeatherHelper {
  static void SetRenderFeatherFieldOfView(float val) { PZTGlobalSetPass::cameraFieldOfView() = val; }
  static float GetRenderFeatherFieldOfView() { return PZTGlobalSetPass::cameraFieldOfView(); }
};

}  // namespace render
