// Builds the meshes of 2D lights: `Light2D` asks for one whenever its shape has changed. Colours tell a shader how
// bright a point is (alpha), and for regular shapes the way outward (red, green).
#pragma once

#include <vector>

#include "engine/graphics/mesh.h"
#include "engine/graphics/sprite.h"

namespace render {

class LightUtility {
 public:
  // A polygon around the centre. The bounds leave room for its falloff, which is drawn outside of it.
  static engine::Geometry GenerateParametricMesh(float radius, float falloffDistance, float angle, int sides,
                                                 engine::Bounds& bounds);
  // Any outline, with a ring around it that fades out. Empty for one without an area.
  static engine::Geometry GenerateShapeMesh(const std::vector<engine::Vector3>& shapePath, float falloffDistance);
  static engine::Geometry GenerateSpriteMesh(const engine::Sprite* sprite);

  // Tells one outline from another.
  static int GetShapePathHash(const std::vector<engine::Vector3>& path);
};

}  // namespace render
