// Bodies that fly, roll, walk, burn and blow. Chains have nothing to say to scripts.
#include <optional>
#include <vector>

#include "core/script/script_paths.h"
#include "physics_game/bindings.h"
#include "physics_game/kinds/box2d_body_free_fly.h"
#include "physics_game/kinds/box2d_body_snowball.h"
#include "physics_game/kinds/box2d_body_unit.h"
#include "physics_game/kinds/box2d_body_volcano.h"
#include "physics_game/kinds/box2d_body_wind.h"

namespace physics_game {

namespace paths = core::paths;

namespace {
using Ids = std::optional<std::vector<std::int32_t>>;  // nil for none
}

void BindBodyKinds(lua::Registry& r) {
  using FreeFly = Box2DBodyFreeFly;
  r.cls<FreeFly, Box2DBody>(paths::Box2DBodyFreeFly)
      .prop<&FreeFly::bounceForce>("bounceForce")
      .fn<&FreeFly::StartFreeFlyMovement>("StartFreeFlyMovement")
      .fn<&FreeFly::StopFreeFlyMovement>("StopFreeFlyMovement")
      .fn<&FreeFly::PauseFreeFlyMovement>("PauseFreeFlyMovement")
      .fn<&FreeFly::ResumeFreeFlyMovement>("ResumeFreeFlyMovement")
      .fn<&FreeFly::IsMoving>("IsMoving")
      .fn<&FreeFly::IsFreeFly>("IsFreeFly")
      .fn<&FreeFly::GetFlyProgress>("GetFlyProgress")
      .fn<[](const FreeFly& self, float rate, lua::Out<float>& x, lua::Out<float>& y) {
        const auto point = self.GetTrajectoryPoint(FP(rate));
        x = point ? point->X.AsFloat() : -99999;
        y = point ? point->Y.AsFloat() : -99999;
      }>("GetTrajectoryPointEx");

  using Snowball = Box2DBodySnowball;
  r.cls<Snowball, Box2DBodyObstacle>(paths::Box2DBodySnowball)
      .prop<&Snowball::enableSnowball>("enableSnowball")
      .prop<&Snowball::scalePerMeter>("scalePerMeter")
      .prop<&Snowball::massPerMeter>("massPerMeter")
      .prop<&Snowball::maxScale>("maxScale")
      .prop<&Snowball::maxMass>("maxMass")
      .prop<&Snowball::maxDistance>("maxDistance")
      .prop<&Snowball::roundDistanceLimit>("roundDistanceLimit")
      .prop<&Snowball::colliderUpdateThreshold>("colliderUpdateThreshold")
      .prop<&Snowball::cfgID>("cfgID")
      .prop<&Snowball::showDiameterUI>("showDiameterUI")
      .prop<&Snowball::pushImpulseFactor>("pushImpulseFactor")
      .prop<&Snowball::bulletHitHorizontalFactor>("bulletHitHorizontalFactor")
      .prop<&Snowball::bulletHitMaxVerticalSpeed>("bulletHitMaxVerticalSpeed")
      .prop<&Snowball::TotalDistance>("TotalDistance")
      .prop<&Snowball::CurrentScale>("CurrentScale")
      .prop<&Snowball::CurrentMass>("CurrentMass")
      .prop<&Snowball::RoundDistance>("RoundDistance")
      .prop<&Snowball::CurrentScale>("Diameter")
      .prop<&Snowball::IsOnGround>("IsOnGround")
      .prop<&Snowball::IsConsumed>("IsConsumed")
      .fn<&Snowball::TotalDistance>("GetTotalDistance")
      .fn<&Snowball::CurrentScale>("GetCurrentScale")
      .fn<&Snowball::CurrentMass>("GetCurrentMass")
      .fn<&Snowball::RoundDistance>("GetRoundDistance")
      .fn<&Snowball::CurrentScale>("GetDiameter")
      .fn<&Snowball::IsOnGround>("GetIsOnGround")
      .fn<&Snowball::IsConsumed>("GetIsConsumed")
      .fn<[](const Snowball& self) { return self.showDiameterUI; }>("GetShowDiameterUI")
      .fn<&Snowball::InitConfig>("InitConfig")
      .fn<&Snowball::SetSnowballEnabled>("SetSnowballEnabled")
      .fn<&Snowball::ResetRoundDistance>("ResetRoundDistance")
      .fn<&Snowball::ConsumeByLua>("ConsumeByLua")
      .fn<&Snowball::AddConsumeTargetType>("AddConsumeTargetType")
      .fn<&Snowball::RemoveConsumeTargetType>("RemoveConsumeTargetType")
      .fn<&Snowball::ClearConsumeTargetTypes>("ClearConsumeTargetTypes")
      .fn<&Snowball::AddConsumeTargetObjID>("AddConsumeTargetObjID")
      .fn<&Snowball::RemoveConsumeTargetObjID>("RemoveConsumeTargetObjID")
      .fn<&Snowball::ClearConsumeTargetObjIDs>("ClearConsumeTargetObjIDs")
      .fn<[](Snowball& self, const Ids& ids) { self.SetConsumeTargetObjIDs(ids.value_or(Ids::value_type())); }>(
          "SetConsumeTargetObjIDs", std::nullopt);

  r.cls<Box2DBodyUnit, Box2DBody>(paths::Box2DBodyUnit).fn<&Box2DBodyUnit::ApplyMoveImpulse>("ApplyMoveImpulse");

  using Volcano = Box2DBodyVolcano;
  r.cls<Volcano, Box2DBody>(paths::Box2DBodyVolcano)
      .prop<&Volcano::fireEffectId>("fireEffectId")
      .prop<&Volcano::boomCollidesWith>("boomCollidesWith")
      .fn<&Volcano::GetCurHp>("GetCurHp");

  r.cls<Box2DBodyWind, Box2DBody>(paths::Box2DBodyWind)
      .prop<&Box2DBodyWind::WindState, [](Box2DBodyWind& self, const Ids& ids) {
        self.RestoreStayBodies(ids.value_or(Ids::value_type()));
      }>("windState");
}

}  // namespace physics_game
