// The transform of a user interface object: a rectangle that hangs on anchors inside its parent's rectangle and grows
// with it. Added to a game object, it takes the place of the plain transform.
#pragma once

#include <optional>

#include "engine/transform.h"

namespace engine {

class Camera;

class RectTransform : public Transform {
 public:
  static void Fields(auto& f) {
    Transform::Fields(f);
    f("anchorMin", &RectTransform::_anchorMin);
    f("anchorMax", &RectTransform::_anchorMax);
    f("pivot", &RectTransform::_pivot);
    f("sizeDelta", &RectTransform::_sizeDelta);
  }

  // Shares of the parent's rectangle, from its lower left corner. Where they differ, the size follows the parent's.
  Vector2 AnchorMin() const { return _anchorMin; }
  Vector2 AnchorMax() const { return _anchorMax; }
  void SetAnchorMin(Vector2 share);
  void SetAnchorMax(Vector2 share);
  // The share of this rectangle that lies at the transform's position.
  Vector2 Pivot() const { return _pivot; }
  void SetPivot(Vector2 share);
  // By how much the size exceeds the distance of the anchors.
  Vector2 SizeDelta() const { return _sizeDelta; }
  void SetSizeDelta(Vector2 size);
  // The pivot's place, seen from the anchors.
  Vector2 AnchoredPosition() const;
  void SetAnchoredPosition(Vector2 place);
  // The corners' places, each seen from its anchor.
  Vector2 OffsetMin() const;
  Vector2 OffsetMax() const;
  void SetOffsetMin(Vector2 offset);
  void SetOffsetMax(Vector2 offset);

  // In local coordinates, so with the pivot at 0.
  Rect LocalRect() const;

  // What a camera sees at a point of the screen, on the plane of this rectangle, in local coordinates; none when it looks
  // past the plane. Without a camera the screen lies in the world, a unit a pixel.
  std::optional<Vector2> ScreenPointToLocal(Vector2 screenPoint, const Camera* camera) const;

 private:
  void ChangeParent(Transform* parent) override;
  // What hangs on this rectangle moves along.
  template <class F> void Change(F change);
  void MoveChildren(const Rect& before);
  Rect RectIn(const Rect& parent) const;
  Rect ParentRect() const;
  Vector2 AnchorIn(const Rect& parent) const;
  Vector2 PlaceIn(const Rect& parent) const;
  void SetPlaceIn(const Rect& parent, Vector2 place);

  Vector2 _anchorMin{0.5f, 0.5f}, _anchorMax{0.5f, 0.5f}, _pivot{0.5f, 0.5f}, _sizeDelta{100, 100};
  // As it was set, free of rounding; holds as long as `localPosition` agrees with it.
  Vector2 _anchoredPosition;
};

}  // namespace engine
