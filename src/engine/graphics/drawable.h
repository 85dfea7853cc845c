// The door to a camera's picture. Whatever shall appear in it is a component that derives from `Drawable`: renderers of
// the scene are, and so are the canvases of the user interface. All of them are sorted together, by sorting layer,
// order in the layer, render queue and distance; then each is asked to record its draws. Nothing is asked of it in a
// frame whose pictures nobody wants.
//
//   class Canvas : public Drawable {
//     bool IsSeenBy(const Camera& camera) const override { return &camera == worldCamera.Get(); }
//     void Record(const Camera&, int, CommandBuffer& commands) override {
//       const StencilState cut{.enabled = true, .reference = 1, .pass = StencilOp::Replace};
//       commands.DrawGeometry(mask, place, nullptr, {.stencil = cut});
//       commands.DrawGeometry(text, place, &font, {.stencil = StencilState::Inside(1)});
//     }
//   };
#pragma once

#include <optional>
#include <string>

#include "engine/graphics/graphics_fwd.h"
#include "engine/graphics/matrix.h"
#include "engine/scene/component.h"

namespace engine {

class Drawable : public Component {
 public:
  static void Fields(auto& f) {
    List<&Drawable::sortingLayerName, &Drawable::sortingOrder, &Drawable::rendererPriority>(f);
  }

  std::string sortingLayerName = "Default";  // one of `SortingLayers`
  int sortingOrder = 0;      // within the layer: smaller ones are drawn first, and so covered
  int rendererPriority = 0;  // the same among equals of one render queue, for draws that ask for it

  // Beside its layer, which every camera's culling mask is asked for.
  virtual bool IsSeenBy(const Camera& /*camera*/) const { return true; }
  // In the world; none = always asked to draw.
  virtual std::optional<Bounds> WorldBounds() const { return std::nullopt; }

  // What has several materials has a part for each, and is sorted part by part.
  virtual int PartCount() const { return 1; }
  // Tells queue and shader passes; null = the plain, see-through one.
  virtual const Material* PartMaterial(int /*part*/) const { return nullptr; }
  // With the camera's matrices and target set. A draw must leave target, viewport and matrices as they are.
  virtual void Record(const Camera& camera, int part, CommandBuffer& commands) = 0;
  // What lies over all cameras, in pixels of the screen.
  virtual void RecordOverlay(CommandBuffer& /*commands*/) {}

  // Who overrides these calls them.
  void OnEnable() override;
  void OnDisable() override;

 private:
  friend class RenderContext;
  size_t _place = 0;  // in the context's list
};

}  // namespace engine
