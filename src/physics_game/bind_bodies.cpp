// Bodies of all kinds and their fixtures.
#include <optional>
#include <vector>

#include "core/script/script_paths.h"
#include "physics_game/bindings.h"
#include "physics_game/kinds/box2d_body_balloon.h"
#include "physics_game/kinds/box2d_body_bullet.h"
#include "physics_game/scene_helpers.h"

namespace physics_game {

namespace paths = core::paths;

namespace {

void BindObjectTypes(lua::Registry& r) {
  using enum OBJ_TYPE;
  r.enumeration<OBJ_TYPE>(paths::OBJ_TYPE,
                          {{"Land", Land}, {"Role", Role}, {"Monster", Monster}, {"Robot", Robot},
                           {"Placement", Placement}, {"Pet", Pet}, {"Partner", Partner}, {"Bullet", Bullet},
                           {"Obstacle", Obstacle}, {"Wind", Wind}, {"Volcano", Volcano}, {"Chain", Chain},
                           {"Mechanism", Mechanism}, {"Trap", Trap}, {"Custon1", Custon1}, {"Custon2", Custon2},
                           {"Custon3", Custon3}, {"Custon4", Custon4}, {"Custon5", Custon5}, {"Custon6", Custon6},
                           {"Custon7", Custon7}, {"Custon8", Custon8}, {"Custon9", Custon9}, {"Custon10", Custon10},
                           {"Custon11", Custon11}, {"Custon12", Custon12}, {"Custon13", Custon13},
                           {"Custon14", Custon14}, {"Custon15", Custon15}});
}

void BindFixtures(lua::Registry& r) {
  r.enumeration(paths::CollisionCategory, CollisionCategoryNames);
  r.enumeration<FixtureShapeType>(paths::FixtureShapeType, {{"Polygon", FixtureShapeType::Polygon},
                                                            {"Box", FixtureShapeType::Box},
                                                            {"Circle", FixtureShapeType::Circle},
                                                            {"Ellipse", FixtureShapeType::Ellipse}});
  r.cls<FixturePoints>(paths::FixturePoints)
      .ctor<>()
      .prop<&FixturePoints::shapeType>("shapeType")
      .prop<&FixturePoints::points>("points")
      .prop<&FixturePoints::boxHalfWidth>("boxHalfWidth")
      .prop<&FixturePoints::boxHalfHeight>("boxHalfHeight")
      .prop<&FixturePoints::boxCenter>("boxCenter")
      .prop<&FixturePoints::circleRadius>("circleRadius")
      .prop<&FixturePoints::circleCenter>("circleCenter")
      .prop<&FixturePoints::ellipseSemiMajorAxis>("ellipseSemiMajorAxis")
      .prop<&FixturePoints::ellipseSemiMinorAxis>("ellipseSemiMinorAxis")
      .prop<&FixturePoints::ellipseCenter>("ellipseCenter")
      .prop<&FixturePoints::ellipseRotation>("ellipseRotation")
      .prop<&FixturePoints::density>("density")
      .prop<&FixturePoints::friction>("friction")
      .prop<&FixturePoints::restitution>("restitution")
      .prop<&FixturePoints::category>("category")
      .prop<&FixturePoints::collidesWith>("collidesWith")
      .prop<&FixturePoints::groupIndex>("groupIndex")
      .prop<&FixturePoints::isSensor>("isSensor")
      .prop<&FixturePoints::creationScale>("creationScale");
}

}  // namespace

void BindBodies(lua::Registry& r) {
  BindObjectTypes(r);
  BindFixtures(r);
  using Body = Box2DBody;
  r.cls<Body, engine::Component>(paths::Box2DBody)
      .prop<&Body::fixtures>("fixtures")
      .prop<&Body::objID>("objID")
      .prop<&Body::configID>("configID")
      .prop<&Body::objType>("objType")
      .prop<&Body::isListenPosChange>("isListenPosChange")
      .prop<&Body::isListenHpChange>("isListenHpChange")
      .prop<&Body::isPosChanging>("isPosChanging")
      .prop<&Body::luaCollisionEnterFlag>("luaCollisionEnterFlag")
      .prop<&Body::luaCollisionExitFlag>("luaCollisionExitFlag")
      .fn<&Body::ApplyAngularImpulse>("ApplyAngularImpulse")
      .fn<&Body::ApplyForce>("ApplyForce")
      .fn<static_cast<void (Body::*)(float, float, bool)>(&Body::ApplyForceToCenter)>("ApplyForceToCenter")
      .fn<static_cast<void (Body::*)(float, bool)>(&Body::ApplyForceToCenter)>("ApplyForceToCenter")
      .fn<&Body::ApplyLinearImpulse>("ApplyLinearImpulse")
      .fn<&Body::ApplyLinearImpulseToCenter>("ApplyLinearImpulseToCenter")
      .fn<&Body::DestroySelf>("DestroySelf")
      .fn<&Body::DetectObstacleAhead>("DetectObstacleAhead")
      .fn<&Body::GetAngle>("GetAngle")
      .fn<[](const Body& self, lua::Out<float>& x, lua::Out<float>& y) {
        const engine::Vector2 position = self.GetBodyPositionEx();
        x = position.x;
        y = position.y;
      }>("GetBodyPositionEx")
      .fn<&Body::GetCollisionMask>("GetCollisionMask")
      .fn<&Body::GetConfigID>("GetConfigID")
      .fn<&Body::GetHp>("GetHp")
      .fn<&Body::GetKefactor>("GetKefactor")
      .fn<&Body::HasGroundSupport>("HasGroundSupport")
      .fn<&Body::MovePosition>("MovePosition")
      .fn<&Body::OnHpChanged>("OnHpChanged")
      .fn<&Body::RayCastDetectObstacle>("RayCastDetectObstacle")
      .fn<&Body::RayCastFromCenter>("RayCastFromCenter")
      .fn<static_cast<bool (Body::*)(const std::shared_ptr<FixturePoints>&)>(&Body::ReplaceFixtures)>("ReplaceFixtures")
      .fn<static_cast<bool (Body::*)(const FixtureList&)>(&Body::ReplaceFixtures)>("ReplaceFixtures")
      .fn<&Body::ResetFixtureScale>("ResetFixtureScale")
      .fn<&Body::ScaleFixtures>("ScaleFixtures")
      .fn<&Body::ScaleFixturesAndSetMass>("ScaleFixturesAndSetMass")
      .fn<&Body::SetAngle>("SetAngle")
      .fn<&Body::SetBodyGravityScale>("SetBodyGravityScale")
      .fn<&Body::SetCollisionCategory>("SetCollisionCategory")
      .fn<&Body::SetCollisionEnable>("SetCollisionEnable")
      .fn<static_cast<void (Body::*)(const std::vector<CollisionCategory>&)>(&Body::SetCollisionMask)>(
          "SetCollisionMask")
      .fn<static_cast<void (Body::*)(std::int32_t)>(&Body::SetCollisionMask)>("SetCollisionMask")
      .fn<&Body::SetHp>("SetHp")
      .fn<&Body::SetIsSimulated>("SetIsSimulated")
      .fn<&Body::SetKeFactor>("SetKeFactor");

  using Bullet = Box2DBodyBullet;
  r.cls<Bullet, Body>(paths::Box2DBodyBullet)
      .prop<&Bullet::ownerObjID>("ownerObjID")
      .prop<&Bullet::targetObjID>("targetObjID")
      .prop<&Bullet::enableBoom>("enableBoom")
      .prop<&Bullet::isAreaBoom>("isAreaBoom")
      .prop<&Bullet::boomCollidesWith>("boomCollidesWith")
      .fn<&Bullet::AddIgnoreType>("AddIgnoreType")
      .fn<&Bullet::RemoveIgnoreType>("RemoveIgnoreType")
      .fn<[](Bullet& self, const std::optional<std::vector<OBJ_TYPE>>& types) {
        self.SetIgnoreTypes(types.value_or(std::vector<OBJ_TYPE>()));
      }>("SetIgnoreTypes", std::nullopt)
      .fn<&Bullet::AddIgnoreObjID>("AddIgnoreObjID")
      .fn<&Bullet::RemoveIgnoreObjID>("RemoveIgnoreObjID")
      .fn<[](Bullet& self, const std::optional<std::vector<std::int32_t>>& ids) {
        self.SetIgnoreObjIDs(ids.value_or(std::vector<std::int32_t>()));
      }>("SetIgnoreObjIDs", std::nullopt)
      .fn<&Bullet::SetIgnoreConfig>("SetIgnoreConfig", std::nullopt)
      .fn<&Bullet::SetBoomDamageFactor>("SetBoomDamageFactor")
      .fn<&Bullet::SetBoomParameters>("SetBoomParameters")
      .fn<[](const Bullet& self, lua::Out<std::int32_t>& radius, lua::Out<std::int32_t>& force,
             lua::Out<std::int32_t>& damageFactor) {
        radius = (self.boomRadius * 100).AsInt();
        force = (self.boomForce * 100).AsInt();
        damageFactor = (self.boomDamageFactor * 10000).AsInt();
      }>("GetBoomParameters");

  using Obstacle = Box2DBodyObstacle;
  r.cls<Obstacle, Body>(paths::Box2DBodyObstacle)
      .prop<&Obstacle::enableBoom>("enableBoom")
      .prop<&Obstacle::boomCollidesWith>("boomCollidesWith")
      .prop<&Obstacle::dieEffConfigID>("dieEffConfigID")
      .prop<&Obstacle::dieEffFrozenConfigID>("dieEffFrozenConfigID")
      .fn<&Obstacle::Die>("Die")
      .fn<&Obstacle::SetFroozen>("SetFroozen");

  using Balloon = Box2DBodyBalloon;
  r.enumeration<TargetFixRotation>(paths::TargetFixRotation,
                                   {{"NOT_CHANGE", TargetFixRotation::NOT_CHANGE},
                                    {"FIX_ROTATION", TargetFixRotation::FIX_ROTATION},
                                    {"NOT_FIX_ROTATION", TargetFixRotation::NOT_FIX_ROTATION}});
  r.cls<Balloon, Obstacle>(paths::Box2DBodyBalloon)
      .prop<&Balloon::buoyancy>("buoyancy")
      .prop<&Balloon::buoyancyEnabled>("buoyancyEnabled")
      .prop<[](const Balloon& self) { return self.jointTargetFixRotation; }>("targetFixRotation")
      .fn<&Balloon::SetJointTarget>("SetJointTarget")
      .fn<&Balloon::GetJointTarget>("GetJointTarget")
      .fn<&Balloon::RemoveJoint>("RemoveJoint");

  r.cls<Box2DCustomData, engine::Component>(paths::Box2DCustomData).prop<&Box2DCustomData::stringList>("stringList");
  r.cls<Box2DRenderer, engine::Component>(paths::Box2DRenderer)
      .fn<&Box2DRenderer::SetRenderSpriteIndex>("SetRenderSpriteIndex");
}

}  // namespace physics_game
