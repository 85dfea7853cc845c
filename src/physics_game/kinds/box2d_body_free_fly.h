// A flying target: it goes round an ellipse until a bullet knocks it out of flight; from then on it is an ordinary body
// that falls. Scripts hear of the hit ("BulletEnterFreeFly").
#pragma once

#include <cstdint>
#include <memory>
#include <optional>

#include "physics/shapes.h"
#include "physics_game/box2d_body.h"

namespace physics_game {

enum class FreeFlyEaseType : std::int32_t { Linear, EaseIn, EaseOut, EaseInOut, Bounce, Elastic };

class Box2DBodyFreeFly : public Box2DBody {
 public:
  static void Fields(auto& f) {
    Box2DBody::Fields(f);
    engine::List<&Box2DBodyFreeFly::bounceForce, &Box2DBodyFreeFly::enableFreeFly, &Box2DBodyFreeFly::loopMovement,
                 &Box2DBodyFreeFly::ellipseYRadius, &Box2DBodyFreeFly::ellipseXRadius,
                 &Box2DBodyFreeFly::ellipsePosition, &Box2DBodyFreeFly::defaultTotalTime,
                 &Box2DBodyFreeFly::startMovePercent, &Box2DBodyFreeFly::defaultEaseType,
                 &Box2DBodyFreeFly::defaultEaseStrength, &Box2DBodyFreeFly::flipX>(f);
  }
  Kind GetKind() const override { return Kind::FreeFly; }

  FP bounceForce = 10;        // how hard a bullet knocks it away
  bool enableFreeFly = true;  // it begins in flight
  bool loopMovement = true;   // else the flight stops after one pass
  FP ellipseYRadius = 1, ellipseXRadius = FP(0.5f);
  FVector2 ellipsePosition;  // from where the object stands when it is registered
  FP defaultTotalTime = 5;   // seconds for a pass
  FP startMovePercent;       // share of the first pass that is flown already
  FreeFlyEaseType defaultEaseType = FreeFlyEaseType::Linear;
  FP defaultEaseStrength = 1;
  bool flipX = true;  // the picture looks the way it flies
  std::shared_ptr<physics::Shape> trajectoryShape;  // in the world; the ellipse unless something else is set

  void OnCreate() override;
  void BeginAnew() override;
  void InitializeBody(physics::World& world) override;
  void Step(FP stepTime) override;
  void HandleCollisionEnter(Box2DBody* other, physics::Contact& contact, const Box2DCollisionInfo& info) override;
  void Die() override { DestroySelf(); }

  void StartFreeFlyMovement();
  // It falls from now on.
  void StopFreeFlyMovement();
  void PauseFreeFlyMovement() { _life.isMoving = false; }
  void ResumeFreeFlyMovement() { _life.isMoving = _life.isMoving || (MayFly() && trajectoryShape); }
  bool MayFly() const { return _life.mayFly.value_or(enableFreeFly); }
  bool IsMoving() const { return _life.isMoving; }
  bool IsFreeFly() const { return _life.isTrajectoryFlying; }
  FP GetFlyProgress() const;

  // By the share of a pass.
  std::optional<FVector2> GetTrajectoryPoint(FP rate) const;
  // Corners of the trajectory. An ellipse has none to give.
  std::int32_t GetTrajectoryPointCount() const;
  std::optional<engine::Vector2> GetTrajectoryPoint(std::int32_t index) const;
  std::unique_ptr<physics::Shape> CreateShape(FVector2 offset) const;
  void SetBodyPosition(FP x, FP y, FP angle);  // degrees

  static FP ApplyEasing(FP t, FreeFlyEaseType type, FP strength);
  static FP BounceEase(FP t);
  static FP ElasticEase(FP t, FP strength);

 private:
  void PlaceEllipse();
  void UpdateFreeFlyMovement(FP stepTime);
  void ChangeBodyType(physics::BodyType type);
  FVector2 CalculateBounceForce(const physics::Contact& contact, const Box2DBody& target) const;

  std::shared_ptr<physics::Shape> _ellipse;  // made here, where the object stood
  struct Life {
    FP currentMoveTime, totalMoveTime;
    bool isMoving = false, isTrajectoryFlying = false;
    std::optional<bool> mayFly;                 // after a hit, or a script's word
    std::optional<physics::BodyType> coreType;  // once the flight has begun
    FVector2 collideBulletForce;                // of the hits since the last step
  };
  Life _life;
};

}  // namespace physics_game
