// Shapes in the plane of the screen: what is touched there, and what balls bounce off.
#pragma once

#include "engine/graphics/matrix.h"
#include "engine/math.h"
#include "engine/scene/asset.h"

namespace engine {

class PhysicsMaterial2D : public AssetOf<PhysicsMaterial2D> {
 public:
  static constexpr const char* KindName = "physicsMaterial2D";
  static void Fields(auto& f) {
    f("friction", &PhysicsMaterial2D::friction);
    f("bounciness", &PhysicsMaterial2D::bounciness);
  }
  float friction = 0.4f, bounciness = 0;
};

class Collider2D : public Component {
 public:
  static void Fields(auto& f) {
    f("offset", &Collider2D::offset);
    f("isTrigger", &Collider2D::isTrigger);
    f("sharedMaterial", &Collider2D::sharedMaterial);
  }

  Vector2 offset;          // of the whole shape, in local coordinates
  bool isTrigger = false;  // it tells who comes, and stops nobody
  Ref<PhysicsMaterial2D> sharedMaterial;

  // In the world.
  virtual Bounds GetBounds() const = 0;
};

}  // namespace engine
