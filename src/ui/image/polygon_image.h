// Images that fingers touch inside a polygon, that of a `PolygonCollider2D` on the same object, rather than in their
// rectangle. What lies below gets the rest.
#pragma once

#include "engine/callback.h"
#include "engine/ui/event_data.h"
#include "engine/ui/ui_image.h"

namespace ui {

class PolygonImage : public engine::UiImage {
 public:
  bool IsRaycastLocationValid(engine::Vector2 screenPoint, const engine::Camera* eventCamera) const override;
};

class PolygonClick : public PolygonImage, public engine::PointerClickHandler {
 public:
  using VoidDelegate = engine::Callback<void(engine::GameObject*)>;
  VoidDelegate onClick;  // with its own object

  void OnPointerClick(engine::PointerEventData&) override { if (onClick) onClick(&Owner()); }
};

}  // namespace ui
