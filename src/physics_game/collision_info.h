// What scripts get with the events of collisions.
#pragma once

#include "engine/math.h"
#include "engine/scene/ref.h"
#include "physics_game/box2d_body.h"

namespace physics_game {

struct NormalCollisionInfo {
  static void Fields(auto& f) {
    engine::List<&NormalCollisionInfo::self, &NormalCollisionInfo::target, &NormalCollisionInfo::pos>(f);
  }
  engine::Ref<Box2DBody> self, target;  // the target may be missing
  engine::Vector2 pos;  // a place, or an impact's speed and 0
};

// Self is the bullet in every event of bullets.
struct BulletCollisionInfo {
  static void Fields(auto& f) {
    engine::List<&BulletCollisionInfo::self, &BulletCollisionInfo::target, &BulletCollisionInfo::velocity,
                 &BulletCollisionInfo::position, &BulletCollisionInfo::normal>(f);
  }
  engine::Ref<Box2DBody> self, target;
  engine::Vector2 velocity, position, normal;
};

// How much faster an impulse makes a mass; one of 0 stays at rest.
constexpr FVector2 SpeedOf(FVector2 impulse, FP mass) {
  return mass > FP::Zero ? FVector2(impulse.X / mass, impulse.Y / mass) : FVector2();
}

}  // namespace physics_game
