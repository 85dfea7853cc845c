// Something in the way that can be destroyed: it shows how many hit points are left, may explode when it dies, and goes
// when it falls out of the world.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "engine/graphics/renderer.h"
#include "engine/scene/held.h"
#include "physics_game/box2d_body.h"

namespace physics_game {

class Box2DBodyObstacle : public Box2DBody {
 public:
  static void Fields(auto& f) {
    Box2DBody::Fields(f);
    engine::List<&Box2DBodyObstacle::index_to_hp, &Box2DBodyObstacle::index_to_sprite, &Box2DBodyObstacle::freezeSprite,
                 &Box2DBodyObstacle::dieEffFrozenConfigID, &Box2DBodyObstacle::dieEffConfigID,
                 &Box2DBodyObstacle::enableBoom, &Box2DBodyObstacle::boomRadius, &Box2DBodyObstacle::boomForce,
                 &Box2DBodyObstacle::boomDamageFactor, &Box2DBodyObstacle::boomEffLua, &Box2DBodyObstacle::isFreeze,
                 &Box2DBodyObstacle::boomCollidesWith>(f);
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
  void BeginAnew() override;
  void OnCopy(engine::Traces& traces) const override;
  void Step(FP stepTime) override;
  void DestroySelf() override;
  void OnHpChanged(bool isZero) override;
  // Once: a handler that kills all around it would never end.
  void Die() override;
  virtual void Boom();

  void UpdateSpriteByHp(float value);
  void SetFroozen(bool froozen);

 protected:
  virtual void TellOfDeath();

 private:
  struct Life {
    bool isDead = false, hasToldOfEnd = false, hidesPicture = false;
  };
  Life _life;
  std::optional<FP> _shownHp;  // by its picture
  // As long as it is frozen.
  engine::Held<&Box2DBodyObstacle::isFreeze> _frost;
  engine::Held<&engine::SpriteRenderer::sprite> _ice;
};

}  // namespace physics_game
