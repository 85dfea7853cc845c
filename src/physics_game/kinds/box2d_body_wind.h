// A zone that pushes what is inside along its own up direction. Bullets aren't pushed: scripts hear of them coming and
// going, with the speed that they should gain ("BulletEnterWind", "BulletExitWind").
#pragma once

#include <cstdint>
#include <vector>

#include "physics_game/box2d_body.h"

namespace physics_game {

class Box2DBodyWind : public Box2DBody {
 public:
  static void Fields(auto& f) {
    Box2DBody::Fields(f);
    engine::List<&Box2DBodyWind::force, &Box2DBodyWind::bulletForceFactor>(f);
  }

  FP force = 5;
  FP bulletForceFactor = FP(0.34);

  void OnCreate() override;
  void BeginAnew() override;
  void Step(FP stepTime) override;
  void HandleCollisionEnter(Box2DBody* other, physics::Contact& contact, const Box2DCollisionInfo& info) override;
  void HandleCollisionExit(Box2DBody* other) override;

  // Who is inside, by object id, for scripts that save a fight and restore it.
  std::vector<std::int32_t> WindState() const;
  void RestoreStayBodies(const std::vector<std::int32_t>& ids);

 private:
  FVector2 ForceOver(FP time) const;
  void WakeWhoIsInside();

  struct Life {
    std::vector<engine::Ref<Box2DBody>> stayBodies;  // in the order in which they came
  };
  Life _life;
};

}  // namespace physics_game
