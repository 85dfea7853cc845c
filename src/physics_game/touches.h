// Who touches whom in a fight. Land of many pieces is one thing, and so is a rope of many links: a touch begins with
// the first pieces that meet and ends with the last ones that part, so that new shapes, craters and hops over a seam
// change nothing for those who touch before and after. Who has left, is spent or destroyed touches nobody.
//
// The fight's world reports its contacts here, and here alone it is decided what components hear of them: one begin,
// one end, and between them each hit from another side, for who slides down a wall has yet to land. Nobody touches the
// seams over which he slides.
#pragma once

#include <vector>

#include "engine/scene/ref.h"
#include "physics/world_callbacks.h"
#include "physics_game/fixed_point.h"

namespace physics_game {

class Box2DBody;

class Touches final : public physics::IContactListener {
 public:
  // In the order in which they came.
  std::vector<engine::Ref<Box2DBody>> PartnersOf(const Box2DBody& component) const;
  // After each step of the world, which may have brought ends.
  void EndStep();
  // It has been taken out.
  void Leave(const Box2DBody& component);

  void BeginContact(physics::Contact& contact) override;
  void EndContact(physics::Contact& contact) override;
  void PreSolve(physics::Contact& contact, const physics::Manifold& before) override;
  void PostSolve(physics::Contact& contact, const physics::ContactImpulse& impulse) override;

 private:
  struct Touch {
    engine::Ref<Box2DBody> one, other;  // missing for a body that no component stands behind
    bool isSensor;                      // nothing solid touches; such touches count by themselves
    bool isTold = false;                // in this step
    bool isPassing = false;             // one flies through the other, and has hit once
    std::vector<FVector2> left;         // the directions of contacts that have ended since the two were seen to touch
    FVector2 place;                     // of the last one

    bool IsBetween(const Box2DBody* a, const Box2DBody* b) const {
      return (one == a && other == b) || (one == b && other == a);
    }
    std::vector<const physics::Contact*> Contacts() const;
    bool IsHitAnew(const physics::Contact& contact) const;
  };

  Touch* Find(const physics::Contact& contact);
  void Tell(Touch& touch, physics::Contact& contact, bool isNew);
  void End(const auto& isOver);

  std::vector<Touch> _all, _ended;  // in the order in which they began; to be told
};

}  // namespace physics_game
