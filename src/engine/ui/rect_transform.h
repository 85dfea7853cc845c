// The transform of a user interface object: a rectangle that hangs on anchors inside its parent's rectangle and grows
// with it. Added to a game object, it takes the place of the plain transform.
#pragma once

#include <array>
#include <optional>
#include <vector>

#include "engine/graphics/graphics_fwd.h"
#include "engine/scene/transform.h"

namespace engine {

enum class Axis { Horizontal, Vertical };

class RectTransform : public Transform {
 public:
  // The place is kept as seen from the anchors; the local position follows from it.
  static void Fields(auto& f) {
    List<&RectTransform::_anchoredPosition>(f);
    f("rotation", &RectTransform::localRotation);
    f("scale", &RectTransform::localScale);
    List<&RectTransform::_anchorMin, &RectTransform::_anchorMax, &RectTransform::_pivot, &RectTransform::_sizeDelta>(f);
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
  // The whole size along one axis, whatever the anchors are.
  void SetSize(Axis axis, float size);
  // The pivot's place, seen from the anchors.
  Vector2 AnchoredPosition() const;
  void SetAnchoredPosition(Vector2 place);
  Vector3 AnchoredPosition3D() const;
  void SetAnchoredPosition3D(Vector3 place);
  // The corners' places, each seen from its anchor.
  Vector2 OffsetMin() const;
  Vector2 OffsetMax() const;
  void SetOffsetMin(Vector2 offset);
  void SetOffsetMax(Vector2 offset);

  // In local coordinates, so with the pivot at 0.
  const Rect& LocalRect() const { return _rect; }
  // Lower left, upper left, upper right, lower right.
  std::array<Vector3, 4> WorldCorners() const;

  // What a camera sees at a point of the screen, on the plane of this rectangle, in local coordinates; none when it
  // looks past the plane. Without a camera the screen lies in the world, a unit a pixel.
  std::optional<Vector2> ScreenPointToLocal(Vector2 screenPoint, const Camera* camera) const;
  bool ContainsScreenPoint(Vector2 screenPoint, const Camera* camera) const;

  // The components on it and below it hear that what stands above them is another.
  void TellHierarchyChanged();

  void BeforeFieldsAreRead() const;
  void OnFieldsChanged() override;
  void OnEnable() override;
  void OnDisable() override;

 private:
  using Changed = std::vector<RectTransform*>;

  void ChangeParent(Transform* parent) override;
  void OnParentChanged() override;
  void OnOrderChanged() override;
  void OnReplaced() override;
  template <class F> void Change(F change);
  Vector2 AnchorIn(const Rect& parent) const;
  // Puts the pivot there; what hangs on this rectangle moves along.
  void Place(Vector2 place, Changed& changed);
  void UpdateRect(const Rect& parent, Changed& changed);
  static void Tell(const Changed& changed);

  Vector2 _anchorMin{0.5f, 0.5f}, _anchorMax{0.5f, 0.5f}, _pivot{0.5f, 0.5f}, _sizeDelta{100, 100};
  mutable Vector3 _anchoredPosition;  // only for those who go by the field list
  // As it was set, free of rounding. It holds as long as the local position, which anybody may write, agrees with it.
  Vector2 _place;
  // What follows from the parent.
  Vector2 _anchor;
  Rect _rect{-50, -50, 100, 100};
};

}  // namespace engine
