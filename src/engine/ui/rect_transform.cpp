#include "engine/ui/rect_transform.h"

#include "engine/game_object.h"
#include "engine/graphics/camera.h"

namespace engine {

static Vector2 Multiply(Vector2 a, Vector2 b) { return {a.x * b.x, a.y * b.y}; }

Rect RectTransform::ParentRect() const {
  const auto* parent = dynamic_cast<const RectTransform*>(Parent());
  return parent ? parent->LocalRect() : Rect();
}

Rect RectTransform::RectIn(const Rect& parent) const {
  const Vector2 size = Multiply({parent.width, parent.height}, _anchorMax - _anchorMin) + _sizeDelta;
  return {-_pivot.x * size.x, -_pivot.y * size.y, size.x, size.y};
}

Rect RectTransform::LocalRect() const { return RectIn(ParentRect()); }

Vector2 RectTransform::AnchorIn(const Rect& parent) const {
  const Vector2 share = _anchorMin + Multiply(_anchorMax - _anchorMin, _pivot);
  return {parent.x + parent.width * share.x, parent.y + parent.height * share.y};
}

Vector2 RectTransform::PlaceIn(const Rect& parent) const {
  const Vector2 anchor = AnchorIn(parent), here{localPosition.x, localPosition.y};
  return here == anchor + _anchoredPosition ? _anchoredPosition : here - anchor;
}

void RectTransform::SetPlaceIn(const Rect& parent, Vector2 place) {
  _anchoredPosition = place;
  const Vector2 here = AnchorIn(parent) + place;
  localPosition.x = here.x;
  localPosition.y = here.y;
}

Vector2 RectTransform::AnchoredPosition() const { return PlaceIn(ParentRect()); }
void RectTransform::SetAnchoredPosition(Vector2 place) { SetPlaceIn(ParentRect(), place); }

template <class F>
void RectTransform::Change(F change) {
  const Vector2 place = AnchoredPosition();
  const Rect before = LocalRect();
  change();
  SetAnchoredPosition(place);
  MoveChildren(before);
}

void RectTransform::MoveChildren(const Rect& before) {
  const Rect now = LocalRect();
  if (now == before) return;
  for (int i = 0; i < ChildCount(); ++i) {
    auto* child = dynamic_cast<RectTransform*>(GetChild(i));
    if (!child) continue;
    child->SetPlaceIn(now, child->PlaceIn(before));
    child->MoveChildren(child->RectIn(before));
  }
}

void RectTransform::ChangeParent(Transform* parent) {
  Change([&] { Transform::ChangeParent(parent); });
}

void RectTransform::SetAnchorMin(Vector2 share) { Change([&] { _anchorMin = share; }); }
void RectTransform::SetAnchorMax(Vector2 share) { Change([&] { _anchorMax = share; }); }
void RectTransform::SetPivot(Vector2 share) { Change([&] { _pivot = share; }); }
void RectTransform::SetSizeDelta(Vector2 size) { Change([&] { _sizeDelta = size; }); }

Vector2 RectTransform::OffsetMin() const { return AnchoredPosition() - Multiply(_sizeDelta, _pivot); }
Vector2 RectTransform::OffsetMax() const { return OffsetMin() + _sizeDelta; }

void RectTransform::SetOffsetMin(Vector2 offset) {
  const Vector2 size = OffsetMax() - offset;
  SetSizeDelta(size);
  SetAnchoredPosition(offset + Multiply(size, _pivot));
}

void RectTransform::SetOffsetMax(Vector2 offset) {
  const Vector2 low = OffsetMin();
  SetSizeDelta(offset - low);
  SetAnchoredPosition(low + Multiply(_sizeDelta, _pivot));
}

std::optional<Vector2> RectTransform::ScreenPointToLocal(Vector2 screenPoint, const Camera* camera) const {
  // Without a camera the view starts in front of all that is drawn at the usual depths.
  const Ray ray = camera ? camera->ScreenPointToRay(screenPoint) : Ray{{screenPoint.x, screenPoint.y, -100}, {0, 0, 1}};
  const Vector3 normal = Rotation() * Vector3{0, 0, -1};
  const float slope = Dot(ray.direction, normal);
  const float height = Dot(Position() - ray.origin, normal);
  if (std::abs(slope) < 1e-6f || height / slope <= 0) return std::nullopt;
  const Vector3 local = InverseTransformPoint(ray.origin + ray.direction * (height / slope));
  return Vector2{local.x, local.y};
}

}  // namespace engine
