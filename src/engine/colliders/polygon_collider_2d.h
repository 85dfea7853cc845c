// An area in the plane of the screen, of any shape: what decides where an oddly shaped thing is touched.
#pragma once

#include <cstddef>
#include <functional>
#include <span>
#include <vector>

#include "engine/colliders/collider_2d.h"

namespace engine {

class PolygonCollider2D : public Collider2D {
 public:
  static void Fields(auto& f) {
    Collider2D::Fields(f);
    List<&PolygonCollider2D::points>(f);
  }

  std::vector<Vector2> points;  // in local coordinates, in a row; the last one leads back to the first

  // The depth doesn't count.
  bool OverlapPoint(Vector2 world) const;

 protected:
  void Place(Outline2D& outline) const override;
};

// How many edges a ray from the point to the right crosses: an odd number from inside. A point on a left or lower edge
// is inside. `crossed` hears of each edge by the index of its first point.
int CountCrossings(std::span<const Vector2> polygon, Vector2 point,
                   const std::function<void(size_t edge)>& crossed = {});

}  // namespace engine
