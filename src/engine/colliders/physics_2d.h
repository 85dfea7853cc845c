// Balls that fly and bounce, for games on a board. Only balls move: a dynamic `Rigidbody2D` with a `CircleCollider2D`
// on the same object. All else is fixed or kinematic: colliders of any shape stand where their transforms put them.
// Balls don't touch each other.
//
// A step follows each fixed step. It moves every ball along its whole way, bounce by bounce, so that nothing is too
// fast to be hit; then it tells both objects of each pair that came to touch, the ball's first, in the order in which
// they were hit. Pairs that stay in touch aren't told again. What a handler has ended, switched off or made to be
// ignored by then is told no more. While no ball flies, a step costs next to nothing.
//
//   Physics2D& physics = Physics2D::Instance();
//   physics.SyncTransforms();  // a shape was moved in this frame
//   for (const RaycastHit2D& hit : physics.CircleCastAll(from, radius, direction, distance)) ...
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "engine/colliders/collider_2d.h"
#include "engine/math.h"
#include "engine/scene/component.h"

namespace engine {

// What moves a ball, or marks the shapes on its object and below as one thing that code moves about. The object of the
// body hears of contacts of all these shapes.
class Rigidbody2D : public Component {
 public:
  enum class BodyType { Dynamic, Kinematic };

  static void Fields(auto& f) {
    List<&Rigidbody2D::bodyType, &Rigidbody2D::simulated, &Rigidbody2D::mass, &Rigidbody2D::drag,
         &Rigidbody2D::gravityScale, &Rigidbody2D::continuous>(f);
  }

  BodyType bodyType = BodyType::Dynamic;  // a kinematic one is moved by its transform only
  bool simulated = true;                  // otherwise it stands still, and nothing touches its shapes
  float mass = 1;
  float drag = 0;  // the share of its speed that it loses in a second, for small ones
  float gravityScale = 1;
  bool continuous = false;  // kept for who reads it: all balls move so

  // In the world, units and degrees per second. Bounces leave the turning as it is.
  Vector2 velocity;
  float angularVelocity = 0;

  // At once, by its mass; kinematic ones don't care.
  void AddImpulse(Vector2 impulse);

  void OnEnable() override;
  void OnDisable() override;

 private:
  friend class Physics2D;
  std::vector<Ref<Collider2D>> _touching;
};

struct RaycastHit2D {
  Ref<Collider2D> collider;
  float distance = 0;
  Vector2 point, normal;  // where they touch; the normal points away from the shape
  Vector2 centroid;       // of the circle in that moment
};

class Physics2D {
 public:
  static constexpr uint32_t DefaultLayers = ~(1u << 2);  // all but "Ignore Raycast"

  static Physics2D& Instance();
  Physics2D() { _layers.fill(~0u); }

  Vector2 gravity{0, -9.81f};
  // A slower blow, in units per second, doesn't bounce: balls come to rest.
  float bounceThreshold = 1;

  // Holds until it is taken back, also while one of them is off.
  void IgnoreCollision(Collider2D& a, Collider2D& b, bool ignore = true);
  // Layers of game objects; at first all of them collide.
  void IgnoreLayerCollision(int a, int b, bool ignore = true);
  bool DoLayersCollide(int a, int b) const { return _layers[size_t(a & 31)] >> (b & 31) & 1; }

  // Casts may miss what was moved since the last step: this makes them look again.
  void SyncTransforms() { _isStale = true; }

  // All that a moving circle touches on its way, the nearest first; triggers and balls too. What it overlaps from the
  // start has the distance 0, unless the circle is just leaving it.
  std::vector<RaycastHit2D> CircleCastAll(Vector2 origin, float radius, Vector2 direction, float distance,
                                          uint32_t layerMask = DefaultLayers);

 private:
  friend class Collider2D;
  friend class Rigidbody2D;

  struct Contact {
    Ref<Collider2D> ball, other;
  };

  void Step();
  void Move(Rigidbody2D& body, float seconds);
  // How far the ball comes, with all its bounces.
  Vector2 Fly(Rigidbody2D& body, const Collider2D& ball, float seconds);
  // Out of solid shapes that were moved into the ball.
  Vector2 PushOut(Rigidbody2D& body, const Collider2D& ball, Vector2 at);
  void Touch(Rigidbody2D& body, const Collider2D& ball, const Collider2D& other);
  static void Tell(const Contact& contact);
  void Place();
  bool MayMeet(const Collider2D& a, const Collider2D& b) const;
  // Colliders that a ball may hit within a box.
  template <class Call> void ForEachObstacle(const Collider2D& ball, const Box2D& box, Call call) const;

  std::vector<Ref<Collider2D>> _colliders;
  std::vector<Ref<Rigidbody2D>> _bodies;
  std::vector<Contact> _contacts;  // new ones of this step
  std::array<uint32_t, 32> _layers;
  bool _isStale = true;
};

}  // namespace engine
