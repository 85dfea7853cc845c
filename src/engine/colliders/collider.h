// Solid shapes of the scene, for rays that look for what lies under a finger or before a camera. They stand still:
// nothing moves or collides here.
#pragma once

#include <cstdint>
#include <optional>

#include "engine/graphics/camera.h"
#include "engine/graphics/mesh.h"
#include "engine/math.h"
#include "engine/scene/component.h"

namespace engine {

class Collider : public Component {
 public:
  // Where the ray enters it, in lengths of the direction; both in local coordinates. None for one that starts inside.
  virtual std::optional<float> Enter(const Ray& ray) const = 0;

  void OnEnable() override;
  void OnDisable() override;
};

class BoxCollider : public Collider {
 public:
  static void Fields(auto& f) { List<&BoxCollider::center, &BoxCollider::size>(f); }

  Vector3 center, size{1, 1, 1};
  std::optional<float> Enter(const Ray& ray) const override;
};

class SphereCollider : public Collider {
 public:
  static void Fields(auto& f) { List<&SphereCollider::center, &SphereCollider::radius>(f); }

  Vector3 center;
  float radius = 0.5f;
  std::optional<float> Enter(const Ray& ray) const override;
};

// Its triangles are solid from their front only.
class MeshCollider : public Collider {
 public:
  static void Fields(auto& f) { List<&MeshCollider::mesh>(f); }

  Ref<Mesh> mesh;
  std::optional<float> Enter(const Ray& ray) const override;
};

// What a body would move by; nothing simulates it.
class Rigidbody : public Component {
 public:
  static void Fields(auto& f) { List<&Rigidbody::useGravity, &Rigidbody::isKinematic, &Rigidbody::mass>(f); }

  bool useGravity = true, isKinematic = false;
  float mass = 1;
};

struct RaycastHit {
  Vector3 point;
  Ref<Collider> collider;
};
// The nearest one on the layers of the mask, however far.
std::optional<RaycastHit> Raycast(const Ray& ray, uint32_t layerMask = ~0u);

}  // namespace engine
