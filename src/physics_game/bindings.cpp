#include "physics_game/bindings.h"

#include "engine/scene/component_type.h"
#include "physics_game/anchors/box2d_anchor_rotation.h"
#include "physics_game/anchors/box2d_anchor_translation.h"
#include "physics_game/box2d_debug_drawer.h"
#include "physics_game/kinds/box2d_body_balloon.h"
#include "physics_game/kinds/box2d_body_bullet.h"
#include "physics_game/kinds/box2d_body_chain.h"
#include "physics_game/kinds/box2d_body_free_fly.h"
#include "physics_game/kinds/box2d_body_snowball.h"
#include "physics_game/kinds/box2d_body_unit.h"
#include "physics_game/kinds/box2d_body_volcano.h"
#include "physics_game/kinds/box2d_body_wind.h"
#include "physics_game/scene_helpers.h"
#include "physics_game/test_scenes/test_scene.h"

namespace physics_game {

void RegisterComponents() {
  using engine::ComponentType;
  ComponentType::Register<Box2DBody>("Box2DBody");
  ComponentType::Register<Box2DBodyBullet>("Box2DBodyBullet");
  ComponentType::Register<Box2DBodyObstacle>("Box2DBodyObstacle");
  ComponentType::Register<Box2DBodyBalloon>("Box2DBodyBalloon");
  ComponentType::Register<Box2DBodyChain>("Box2DBodyChain");
  ComponentType::Register<Box2DBodyFreeFly>("Box2DBodyFreeFly");
  ComponentType::Register<Box2DBodySnowball>("Box2DBodySnowball");
  ComponentType::Register<Box2DBodyUnit>("Box2DBodyUnit");
  ComponentType::Register<Box2DBodyVolcano>("Box2DBodyVolcano");
  ComponentType::Register<Box2DBodyWind>("Box2DBodyWind");
  ComponentType::Register<Box2DAnchorRotation>("Box2DAnchorRotation");
  ComponentType::Register<Box2DAnchorTranslation>("Box2DAnchorTranslation");
  ComponentType::Register<Box2DDebugDrawer>("Box2DDebugDrawer");
  ComponentType::Register<Box2DDebugView>("Box2DDebugView");
  ComponentType::Register<Box2DCustomData>("Box2DCustomData");
  ComponentType::Register<Box2DRenderer>("Box2DRenderer");
  RegisterTestScenes();
}

void BindPhysicsGame(lua::Registry& registry) {
  RegisterComponents();
  BindWorld(registry);
  BindBodies(registry);
  BindBodyKinds(registry);
  BindAnchors(registry);
}

}  // namespace physics_game
