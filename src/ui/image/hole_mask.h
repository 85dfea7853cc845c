// For overlays that darken the screen and let the player touch one spot only: a mask with a hole through which fingers
// reach what lies behind, and an image that is drawn where the masks above it aren't.
#pragma once

#include <vector>

#include "engine/colliders/polygon_collider_2d.h"
#include "engine/ui/mask.h"
#include "engine/ui/ui_image.h"

namespace ui {

class HoleImage : public engine::UiImage {
 protected:
  engine::Material* GetModifiedMaterial(engine::Material* baseMaterial) override;
};

// The hole is the polygon of a `PolygonCollider2D` on the same object, without its offset, or the whole rectangle while
// a `HoleImage` there can be touched.
class HoleMask : public engine::Mask {
 public:
  engine::PolygonCollider2D* polygon() const;
  HoleImage* image() const;
  std::vector<engine::Vector2> points() const;
  void SetPolygonPoints(std::vector<engine::Vector2> points);

  bool IsRaycastLocationValid(engine::Vector2 sp, const engine::Camera* eventCamera) const override;

  // Whether a point lies in the hole. With `showLog` the console tells why.
  bool IsInRange(engine::Vector2 sp, const engine::Camera* eventCamera, bool showLog) const;
  bool MouseRangeInRange(const engine::Camera* eventCamera, bool showLog) const;
  bool MouseRangeInRange(engine::Vector3 mousePosition, const engine::Camera* eventCamera, bool showLog) const;
  bool IsInPolygonRange(engine::Vector2 uiPos, bool showLog) const;
  // In local coordinates; the origin where the camera looks past.
  engine::Vector2 ScreenPointToUIPoint(engine::Vector2 screenPoint, const engine::Camera* uiCam) const;
};

}  // namespace ui
