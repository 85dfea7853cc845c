// Slides its object to places in the world: smoothly, at a speed, or at once, and inside a rectangle if wanted. The
// anchor point only measures distances here.
#pragma once

#include "physics_game/anchors/box2d_anchor.h"

namespace physics_game {

class Box2DAnchorTranslation : public Box2DAnchor {
 public:
  static void Fields(auto& f) {
    Box2DAnchor::Fields(f);
    engine::List<&Box2DAnchorTranslation::moveSpeed, &Box2DAnchorTranslation::enableMovementLimits,
                 &Box2DAnchorTranslation::minPosition, &Box2DAnchorTranslation::maxPosition>(f);
  }

  FP moveSpeed = 5;  // only kept
  bool enableMovementLimits = false;
  FVector2 minPosition{-10, -10}, maxPosition{10, 10};

  // Stands still until a command comes.
  void Initialize() override;
  void Rest() override {
    EndMove();
    _command = {};
  }
  void OnDisable() override { Carry({}); }
  void Step(FP stepTime) override;

  void SetMoveSpeed(FP speed) { moveSpeed = physics::FMath::Max(FP::Zero, speed); }
  void MoveToPosition(FP x, FP y);
  void MoveToPositionImmediate(FP x, FP y);
  // From the present target, so that several add up; the other two start from the present place.
  void MoveByDistance(FP x, FP y);
  // The speed must be positive.
  void MoveByDistanceWithSpeed(FP x, FP y, FP speed);
  void MoveByDistanceImmediate(FP x, FP y);
  void SetPositionLimits(bool enable, FP minX, FP minY, FP maxX, FP maxY);
  void StopMovement();
  void ResetToInitial();
  void RequestMovementUpdate() { _command.needsMovementUpdate = true; }

  FVector2 GetCurrentPosition() const { return _currentPosition; }
  FVector2 GetTargetPosition() const { return _targetPosition; }
  float GetDistanceToAnchor() const;
  bool IsMoving() const;

 private:
  FVector2 Limited(FVector2 place) const;
  void Head(FVector2 place);
  void TakeUp();
  void UpdateMovement(FP stepTime);
  void EndMove();
  // Who stands on it goes along, rather than fall after it. Upwards it only pushes, or he would fly on at the top.
  void Carry(FVector2 velocity);

  FVector2 _currentPosition, _targetPosition;
  struct Command {
    FVector2 moveVelocity;             // of the target itself, in moves at a speed
    bool needsMovementUpdate = false;  // steps do nothing without it
    bool isRelativeMovement = false;
    FVector2 relativeFinalPosition;
  };
  Command _command;
};

}  // namespace physics_game
