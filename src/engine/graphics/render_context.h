// Draws scenes: knows the cameras and what they see, and turns that into commands for the device. A part of the player,
// made with the first enabled camera or drawable.
//
// Each frame the pipeline of the quality settings' asset draws all cameras. Without one, each camera whose picture
// somebody can see is drawn plainly: clear, everything in order, captures. Either way a frame whose pictures go to the
// screen only costs no drawing.
#pragma once

#include <limits>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/callback.h"
#include "engine/graphics/camera.h"
#include "engine/graphics/drawable.h"
#include "engine/graphics/gpu_device.h"
#include "engine/graphics/graphics_fwd.h"
#include "engine/graphics/light.h"

namespace engine {

class RenderPipeline {
 public:
  virtual ~RenderPipeline() = default;
  // All cameras of a frame, or the one that `Camera::Render` was called for, be it in the middle of a frame.
  virtual void Render(RenderContext& context, const std::vector<Ref<Camera>>& cameras) = 0;
};

// What `QualitySettings::renderPipeline` names: the settings of a pipeline, and who makes it.
class RenderPipelineAsset : public Asset {
 public:
  // Null when the asset lacks something.
  virtual std::shared_ptr<RenderPipeline> CreatePipeline() = 0;
};

struct VisibleLight {
  Ref<Light> light;
  LightType type;
  Color finalColor;  // with its intensity
  Matrix4x4 localToWorld;
  float range, spotAngle;
};

// What a camera may see. The walk over the scene waits for the first draw that leaves a trace.
struct CullResults {
  Ref<Camera> camera;
  Matrix4x4 view;  // to clip space
  struct Seen {
    Ref<Drawable> drawable;
    Vector3 middle;
  };
  std::optional<std::vector<Seen>> seen;
  std::vector<VisibleLight> lights;
  std::vector<int> lightIndices;  // for each light, its place among those that shaders get; -1 = none
};

enum SortingCriteria : unsigned {
  SortBySortingLayer = 1, SortByRenderQueue = 2, SortBackToFront = 4, SortFrontToBack = 8, SortByStateChanges = 16,
  SortByCanvasOrder = 32, SortByPriority = 64,
  SortTransparent = SortBySortingLayer | SortByRenderQueue | SortBackToFront | SortByStateChanges
};
enum class DistanceMetric { Perspective, Orthographic, CustomAxis };

struct DrawSettings {
  std::vector<std::string> passes;  // only shaders with one of these; plain ones are "SRPDefaultUnlit"; none = all
  int firstQueue = 0, lastQueue = std::numeric_limits<int>::max();
  uint32_t layerMask = ~0u;
  unsigned sorting = SortTransparent;
  std::optional<DistanceMetric> metric;  // none = as the camera projects
  Vector3 axis{0, 0, 1};
  std::optional<StencilState> stencil;  // for draws that bring none
};

class RenderContext {
 public:
  RenderContext();
  ~RenderContext();
  RenderContext(const RenderContext&) = delete;
  RenderContext& operator=(const RenderContext&) = delete;

  GpuDevice& device;

  // The quality settings' own, or what somebody has put here. Takes effect with the next camera that is drawn.
  std::shared_ptr<RenderPipeline> pipeline;
  std::shared_ptr<RenderPipeline> CurrentPipeline();

  // For those who draw with a camera, before or after all the rest. The pipeline raises them too.
  CallbackList<void(RenderContext&, Camera&)> beginCameraRendering, endCameraRendering;
  CallbackList<void(RenderContext&, const std::vector<Ref<Camera>>&)> beginContextRendering, endContextRendering;
  void BeginCamera(Camera& camera);
  void EndCamera(Camera& camera);
  void BeginFrame(const std::vector<Ref<Camera>>& cameras);
  void EndFrame(const std::vector<Ref<Camera>>& cameras);

  // The enabled ones, by depth.
  std::vector<Ref<Camera>> Cameras() const;
  // The first of them that draws on the screen; null without one.
  Camera* MainCamera() const;

  void Execute(const CommandBuffer& commands) { device.Execute(commands); }
  // From here on "camera target" means its target, and its matrices hold. When that is the screen and no capture waits,
  // all that is drawn until the camera's end is only noted, textures on the way to the screen included.
  void SetupCamera(Camera& camera);
  CullResults Cull(const Camera& camera) const;
  void DrawRenderers(CullResults& results, const DrawSettings& settings = {});
  // Whether a picture of the camera would be kept by anybody, or is looked into.
  bool IsWanted(const Camera& camera) const;
  // Noted in the device's log, in order with the rest; none of them has pixels of its own.
  void DrawShadows(const CullResults& results) {
    device.Note(commands::Notice::Kind::DrawShadows, results.camera.Get());
  }
  void DrawSkybox(const Camera& camera) { device.Note(commands::Notice::Kind::DrawSkybox, &camera); }
  bool HasShadowCasters(const CullResults& results) const;
  void InvokeObjectCallbacks(const Camera& camera) { device.Note(commands::Notice::Kind::ObjectCallbacks, &camera); }
  void EmitUi(const Camera& camera) { device.Note(commands::Notice::Kind::EmitUi, &camera); }
  void Submit() { device.Note(commands::Notice::Kind::Submit); }

  // Calls the camera's capture actions with its picture, and does what they recorded.
  void RunCaptures(Camera& camera, const TargetId& picture);

  // `Camera::Render`.
  void Render(Camera& camera);
  // What the cameras show on the screen, as a picture of its size.
  void RenderScreen(RenderTarget& picture);

 private:
  friend class Camera;
  friend class Drawable;
  friend class Light;
  friend class SortingGroup;
  void Frame();
  void RenderAll(const std::vector<Ref<Camera>>& cameras);
  void RenderPlainly(Camera& camera);
  void DrawOverlays();

  std::vector<Ref<Camera>> _cameras;
  std::vector<Ref<Drawable>> _drawables;
  std::vector<Ref<Light>> _lights;
  AnyRef _pipelineAsset;  // the one that `pipeline` was made by
  int _groups = 0;  // sorting groups that are on
  std::vector<Ref<Camera>> _rendering;  // by `Render`, one inside the other
};

}  // namespace engine
