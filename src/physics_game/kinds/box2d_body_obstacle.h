// Something in the way that can be destroyed: it shows how many hit points are left, may explode when it dies, and goes
// when it falls out of the world.
#pragma once

#include <cstdint>
#include <vector>

#include "engine/graphics/renderer.h"
#include "physics_game/box2d_body.h"

namespace physics_game {

class Box2DBodyObstacle : public Box2DBody {
 public:
  static void Fields(auto& f) {
    Box2DBody::Fields(f);
    f("index_to_hp", &Box2DBodyObstacle::index_to_hp);
    f("index_to_sprite", &Box2DBodyObstacle::index_to_sprite);
    f("freezeSprite", &Box2DBodyObstacle::freezeSprite);
    f("dieEffFrozenConfigID", &Box2DBodyObstacle::dieEffFrozenConfigID);
    f("dieEffConfigID", &Box2DBodyObstacle::dieEffConfigID);
    f("enableBoom", &Box2DBodyObstacle::enableBoom);
    f("boomRadius", &Box2DBodyObstacle::boomRadius);
    f("boomForce", &Box2DBodyObstacle::boomForce);
    f("boomDamageFactor", &Box2DBodyObstacle::boomDamageFactor);
    f("boomEffLua", &Box2DBodyObstacle::boomEffLua);
    f("isFreeze", &Box2DBodyObstacle::isFreeze);
    f("boomCollidesWith", &Box2DBodyObstacle::boomCollidesWith);
  }

  // The first threshold, from the highest down, that the hit points reach picks the sprite.
  std::vector<std::int32_t> index_to_hp;
  std::vector<engine::Ref<engine::Sprite>> index_to_sprite;
  engine::Ref<engine::Sprite> freezeSprite;
  std::int32_t dieEffFrozenConfigID = -1, dieEffConfigID = -1;  // for the scripts' effects
  engine::Ref<engine::SpriteRenderer> spRenderer;
  bool enableBoom = false;
  FP boomRadius = 3;
  FP boomForce = 5;         // impulse at the centre
  FP boomDamageFactor = 1;  // hit points for each unit of impulse
  bool boomEffLua = false;  // scripts hear whom the explosion reached
  bool isFreeze = false;
  CollisionCategory boomCollidesWith = CollisionCategory::AllExceptBulletLandWind;

  void OnCreate() override;
  void Step(FP stepTime) override;
  void DestroySelf() override;
  void OnHpChanged(bool isZero) override;
  void OnHpZero() override;
  virtual void Die();
  virtual void Boom();

  void UpdateSpriteByHp(float value);
  void SetFroozen(bool froozen);
};

}  // namespace physics_game
