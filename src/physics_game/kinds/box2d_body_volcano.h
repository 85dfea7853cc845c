// A hazard that counts the bullets that hit it down to 0 and then fires: what stands in the way is pushed and hurt.
// Nothing else harms it. Its picture shows how near it is.
#pragma once

#include <cstdint>

#include "engine/graphics/sprite.h"
#include "physics_game/box2d_body.h"

namespace physics_game {

class Box2DBodyVolcano : public Box2DBody {
 public:
  static void Fields(auto& f) {
    Box2DBody::Fields(f);
    engine::List<&Box2DBodyVolcano::curHp, &Box2DBodyVolcano::fireForce, &Box2DBodyVolcano::fireDistance,
                 &Box2DBodyVolcano::fireWidth, &Box2DBodyVolcano::fireDamageFactor, &Box2DBodyVolcano::fireEffectId,
                 &Box2DBodyVolcano::normalState, &Box2DBodyVolcano::activeState, &Box2DBodyVolcano::fireState,
                 &Box2DBodyVolcano::disableState, &Box2DBodyVolcano::boomCollidesWith>(f);
  }

  FP curHp = 5;      // the count; the body's own hit points tell from where on it is calm
  FP fireForce = 5;  // impulse
  FP fireDistance = 4;
  FP fireWidth = 1;
  FP fireDamageFactor = 1;         // hit points for each unit of impulse
  std::int32_t fireEffectId = -1;  // scripts hear of the fire when it is positive
  engine::Ref<engine::Sprite> normalState, activeState, fireState, disableState;
  CollisionCategory boomCollidesWith = CollisionCategory::AllExceptBulletLandWind;

  void OnCreate() override;
  void BeginAnew() override;
  void SetHp(FP count);
  void SetHp(float value) override;
  void DecHp(FP) override {}
  std::int32_t GetCurHp() const { return curHp.AsInt(); }
  FP GetFPHp() const { return curHp; }
  void HandleCollisionEnter(Box2DBody* other, physics::Contact& contact, const Box2DCollisionInfo& info) override;
  void Fire();

 private:
  void ShowState();

  engine::Held<&Box2DBodyVolcano::curHp> _hits;
};

}  // namespace physics_game
