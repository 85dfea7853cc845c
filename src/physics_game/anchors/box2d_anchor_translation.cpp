#include "physics_game/anchors/box2d_anchor_translation.h"

#include "core/format.h"
#include "physics_game/complain.h"

namespace physics_game {

namespace FMath = physics::FMath;

void Box2DAnchorTranslation::Initialize() {
  if (isInitialized) return;
  initialPosition = currentPosition = targetPosition = lastPosition = ObjectPosition();
  CalculateWorldAnchorPoint();
  isInitialized = true;
}

void Box2DAnchorTranslation::Step(FP stepTime) {
  if (!isInitialized || !needsMovementUpdate) return;
  UpdateMovement(stepTime);
  // Smaller moves add up until they are worth one.
  if (FVector2::Distance(currentPosition, lastPosition) > Tolerance) PlaceObject();
  if (!IsMoving()) needsMovementUpdate = false;
}

void Box2DAnchorTranslation::UpdateMovement(FP stepTime) {
  if (moveVelocity.Length() > Tolerance) {
    targetPosition += moveVelocity * stepTime;
    const FVector2 ahead = relativeFinalPosition - targetPosition;
    if (isRelativeMovement && (ahead.Length() <= Tolerance || FVector2::Dot(ahead, moveVelocity) <= FP::Zero)) {
      targetPosition = relativeFinalPosition;
      EndMove();
    }
    if (enableMovementLimits) {
      targetPosition = Limited(targetPosition);
      if (targetPosition.X <= minPosition.X || targetPosition.X >= maxPosition.X || targetPosition.Y <= minPosition.Y ||
          targetPosition.Y >= maxPosition.Y)
        EndMove();
    }
  }
  if (FVector2::Distance(currentPosition, targetPosition) > Tolerance)
    currentPosition = FVector2::Lerp(currentPosition, targetPosition, SmoothingOver(stepTime));
  if (FVector2::Distance(currentPosition, targetPosition) <= Tolerance) currentPosition = targetPosition;
}

void Box2DAnchorTranslation::EndMove() {
  isRelativeMovement = false;
  moveVelocity = {};
}

void Box2DAnchorTranslation::PlaceObject() {
  if (MoveObject(currentPosition)) lastPosition = currentPosition;
}

FVector2 Box2DAnchorTranslation::Limited(FVector2 place) const {
  if (!enableMovementLimits) return place;
  return {FMath::Clamp(place.X, minPosition.X, maxPosition.X), FMath::Clamp(place.Y, minPosition.Y, maxPosition.Y)};
}

void Box2DAnchorTranslation::Head(FVector2 place) {
  EndMove();
  targetPosition = place;
  needsMovementUpdate = true;
}

void Box2DAnchorTranslation::MoveToPosition(FP x, FP y) { Head(Limited({x, y})); }

void Box2DAnchorTranslation::MoveToPositionImmediate(FP x, FP y) {
  MoveToPosition(x, y);
  currentPosition = targetPosition;
  PlaceObject();
}

void Box2DAnchorTranslation::MoveByDistanceWithSpeed(FP x, FP y, FP speed) {
  if (speed <= FP::Zero)
    return ComplainWarning(
        core::Format("[Box2DAnchorTranslation] {0}: 移动速度必须为正值，当前值: {1}", Name(), speed));
  FVector2 delta{x, y};
  const FVector2 end = Limited(currentPosition + delta);
  if (enableMovementLimits) delta = end - currentPosition;
  if (delta.Length() < Tolerance) return EndMove();
  Head(currentPosition);
  isRelativeMovement = true;
  relativeFinalPosition = end;
  moveVelocity = delta.normalized() * speed;
}

void Box2DAnchorTranslation::SetPositionLimits(bool enable, FP minX, FP minY, FP maxX, FP maxY) {
  enableMovementLimits = enable;
  minPosition = {minX, minY};
  maxPosition = {maxX, maxY};
}

void Box2DAnchorTranslation::ResetToInitial() {
  if (isInitialized) MoveToPositionImmediate(initialPosition.X, initialPosition.Y);
}

float Box2DAnchorTranslation::GetDistanceToAnchor() const {
  return isInitialized ? FVector2::Distance(currentPosition, worldAnchorPoint).AsFloat() : 0;
}

bool Box2DAnchorTranslation::IsMoving() const {
  return moveVelocity.Length() > Tolerance || FVector2::Distance(currentPosition, targetPosition) > Tolerance;
}

}  // namespace physics_game
