// The ring around an outline in which a light fades out. The polygon library offsets the outline; here each point of
// the outer ring is tied to a point of the outline, so that triangles between the two leave no gap.
#pragma once

#include <vector>

#include "engine/math.h"

namespace render {

struct RingPoint {
  engine::Vector2 place;
  int source;  // the point of the outline that it belongs to; -1 = to none yet
};

// The first outline at that distance around the path, with sources in rising order, none left out; empty when there is
// none. `smallestSource` is that of the offset itself.
std::vector<RingPoint> FalloffRing(const std::vector<engine::Vector2>& path, float distance, int& smallestSource);

}  // namespace render
