// Shapes in the plane of the screen: what is touched there, and what balls bounce off. `Physics2D` moves the balls and
// tells who touched whom; the hooks are `Component::OnCollisionEnter2D` and `OnTriggerEnter2D`.
#pragma once

#include <vector>

#include "engine/graphics/matrix.h"
#include "engine/math.h"
#include "engine/scene/asset.h"

namespace engine {

class Rigidbody2D;

// Of two that touch, the bouncier one counts: 0 = the blow is swallowed, 1 = nothing of it is lost. Nothing is slowed
// by rubbing: friction is kept for who reads it.
class PhysicsMaterial2D : public AssetOf<PhysicsMaterial2D> {
 public:
  static constexpr const char* KindName = "physicsMaterial2D";
  static void Fields(auto& f) { List<&PhysicsMaterial2D::friction, &PhysicsMaterial2D::bounciness>(f); }
  float friction = 0.4f, bounciness = 0;
};
extern template class AssetOf<PhysicsMaterial2D>;

struct Box2D {
  Vector2 min, max;
  bool Touches(const Box2D& other) const {
    return min.x <= other.max.x && max.x >= other.min.x && min.y <= other.max.y && max.y >= other.min.y;
  }
};

// A line through points of the world, with a margin all round: a circle is one point and its radius.
struct Outline2D {
  std::vector<Vector2> points;
  float radius = 0;
  bool isClosed = false;  // solid inside, the last point leads back to the first
  Box2D Box() const;
};

class Collider2D : public Component {
 public:
  static void Fields(auto& f) { List<&Collider2D::offset, &Collider2D::isTrigger, &Collider2D::sharedMaterial>(f); }

  Vector2 offset;          // of the whole shape, in local coordinates
  bool isTrigger = false;  // it tells who comes, and stops nobody
  Ref<PhysicsMaterial2D> sharedMaterial;

  // In the world, by where the object stands now.
  Bounds GetBounds() const;
  // On this object, else on the nearest one above; null for what stands alone.
  Rigidbody2D* AttachedBody() const;

  // Who overrides these calls them.
  void OnEnable() override;
  void OnDisable() override;

 protected:
  // By where the object stands now; `outline` may hold an earlier one.
  virtual void Place(Outline2D& outline) const = 0;
  Vector2 ToWorld(Vector2 local) const;

 private:
  friend class Physics2D;
  // As of the last synchronisation.
  Outline2D _outline;
  Box2D _box;
  Ref<Rigidbody2D> _body;
  std::vector<int> _ignored;  // colliders older than this one, by instance id
};

// Stays round when its object is scaled unevenly: the larger scale counts.
class CircleCollider2D : public Collider2D {
 public:
  static void Fields(auto& f) {
    Collider2D::Fields(f);
    List<&CircleCollider2D::radius>(f);
  }

  float radius = 0.5f;

 protected:
  void Place(Outline2D& outline) const override;
};

class BoxCollider2D : public Collider2D {
 public:
  static void Fields(auto& f) {
    Collider2D::Fields(f);
    List<&BoxCollider2D::size>(f);
  }

  Vector2 size{1, 1};

 protected:
  void Place(Outline2D& outline) const override;
};

// A wall without thickness, solid from both sides.
class EdgeCollider2D : public Collider2D {
 public:
  static void Fields(auto& f) {
    Collider2D::Fields(f);
    List<&EdgeCollider2D::points>(f);
  }

  std::vector<Vector2> points{{-0.5f, 0}, {0.5f, 0}};  // in local coordinates

 protected:
  void Place(Outline2D& outline) const override;
};

}  // namespace engine
