#include "physics_game/bindings.h"

#include "engine/component_type.h"
#include "physics_game/box2d_body_balloon.h"
#include "physics_game/box2d_body_bullet.h"
#include "physics_game/scene_helpers.h"

namespace physics_game {

void RegisterComponents() {
  using engine::ComponentType;
  ComponentType::Register<Box2DBody>("Box2DBody");
  ComponentType::Register<Box2DBodyBullet>("Box2DBodyBullet");
  ComponentType::Register<Box2DBodyObstacle>("Box2DBodyObstacle");
  ComponentType::Register<Box2DBodyBalloon>("Box2DBodyBalloon");
  ComponentType::Register<Box2DCustomData>("Box2DCustomData");
  ComponentType::Register<Box2DRenderer>("Box2DRenderer");
}

void BindPhysicsGame(lua::Registry& registry) {
  RegisterComponents();
  BindWorld(registry);
  BindBodies(registry);
}

}  // namespace physics_game
