#include "engine/colliders/polygon_collider_2d.h"

#include <algorithm>

#include "engine/scene/transform.h"

namespace engine {

int CountCrossings(std::span<const Vector2> polygon, Vector2 point, const std::function<void(size_t edge)>& crossed) {
  int count = 0;
  for (size_t i = 0; i < polygon.size(); ++i) {
    const Vector2 a = polygon[i], b = polygon[(i + 1) % polygon.size()];
    if (point.y < std::min(a.y, b.y) || point.y >= std::max(a.y, b.y)) continue;
    if (!(point.x < a.x + (point.y - a.y) * (b.x - a.x) / (b.y - a.y))) continue;
    ++count;
    if (crossed) crossed(i);
  }
  return count;
}

std::vector<Vector2> PolygonCollider2D::Placed() const {
  std::vector<Vector2> placed;
  placed.reserve(points.size());
  for (const Vector2& point : points) {
    const Vector3 at = GetTransform().TransformPoint({point.x + offset.x, point.y + offset.y, 0});
    placed.push_back({at.x, at.y});
  }
  return placed;
}

bool PolygonCollider2D::OverlapPoint(Vector2 world) const {
  return IsActiveAndEnabled() && CountCrossings(Placed(), world) % 2 == 1;
}

Bounds PolygonCollider2D::GetBounds() const {
  const std::vector<Vector2> placed = Placed();
  if (placed.empty()) return {GetTransform().Position(), {}};
  const auto [left, right] = std::ranges::minmax(placed, {}, &Vector2::x);
  const auto [low, high] = std::ranges::minmax(placed, {}, &Vector2::y);
  return Bounds::Between({left.x, low.y, 0}, {right.x, high.y, 0});
}

}  // namespace engine
