#include "engine/polygon_collider_2d.h"

#include <algorithm>

#include "engine/transform.h"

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

bool PolygonCollider2D::OverlapPoint(Vector2 world) const {
  if (!IsActiveAndEnabled()) return false;
  std::vector<Vector2> placed;
  placed.reserve(points.size());
  for (const Vector2& point : points) {
    const Vector3 at = GetTransform().TransformPoint({point.x + offset.x, point.y + offset.y, 0});
    placed.push_back({at.x, at.y});
  }
  return CountCrossings(placed, world) % 2 == 1;
}

}  // namespace engine
