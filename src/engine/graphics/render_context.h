// Draws scenes: knows the cameras and what they see, and turns that into commands for the device. A part of the player,
// made with the first enabled camera or drawable.
//
// Each frame the installed pipeline draws all cameras. Without one, each camera whose picture somebody can see is drawn
// plainly: clear, everything in order, captures. Either way a frame whose pictures go to the screen only costs no drawing.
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

namespace engine {

class RenderPipeline {
 public:
  virtual ~RenderPipeline() = default;
  // All cameras of a frame, or the one that `Camera::Render` was called for.
  virtual void Render(RenderContext& context, const std::vector<Ref<Camera>>& cameras) = 0;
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

  // Takes effect with the next camera that is drawn.
  std::shared_ptr<RenderPipeline> pipeline;

  // For those who draw with a camera, before or after all the rest. The pipeline raises them too.
  CallbackList<void(RenderContext&, Camera&)> beginCameraRendering, endCameraRendering;
  CallbackList<void(RenderContext&, const std::vector<Ref<Camera>>&)> beginContextRendering, endContextRendering;
  void BeginCamera(Camera& camera);
  void EndCamera(Camera& camera);
  void BeginFrame(const std::vector<Ref<Camera>>& cameras);
  void EndFrame(const std::vector<Ref<Camera>>& cameras);

  // The enabled ones, by depth.
  std::vector<Ref<Camera>> Cameras() const;

  void Execute(const CommandBuffer& commands) { device.Execute(commands); }
  // From here on "camera target" means its target, and its matrices hold. When that is the screen and no capture waits, all
  // that is drawn until the camera's end is only noted, textures on the way to the screen included.
  void SetupCamera(Camera& camera);
  CullResults Cull(const Camera& camera) const;
  void DrawRenderers(CullResults& results, const DrawSettings& settings = {});
  // Noted in the device's log, in order with the rest; none of them has pixels of its own.
  void DrawShadows(const CullResults& results) { device.Note(commands::Notice::Kind::DrawShadows, results.camera.Get()); }
  void DrawSkybox(const Camera& camera) { device.Note(commands::Notice::Kind::DrawSkybox, &camera); }
  void InvokeObjectCallbacks(const Camera& camera) { device.Note(commands::Notice::Kind::ObjectCallbacks, &camera); }
  void EmitUi(const Camera& camera) { device.Note(commands::Notice::Kind::EmitUi, &camera); }
  void Submit() { device.Note(commands::Notice::Kind::Submit); }

  // Calls the camera's capture actions with its picture, and does what they recorded.
  void RunCaptures(Camera& camera, const TargetId& picture);

  // `Camera::Render`.
  void Render(Camera& camera);

 private:
  friend class Camera;
  friend class Drawable;
  friend class SortingGroup;
  void Frame();
  void RenderPlainly(Camera& camera);
  void DrawOverlays();

  std::vector<Ref<Camera>> _cameras;
  std::vector<Ref<Drawable>> _drawables;
  int _groups = 0;  // sorting groups that are on
  std::vector<Ref<Camera>> _rendering;  // by `Render`, one inside the other
};

}  // namespace engine
