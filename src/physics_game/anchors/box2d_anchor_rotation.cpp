#include "physics_game/anchors/box2d_anchor_rotation.h"

#include <utility>

#include "core/format.h"
#include "engine/scene/transform.h"
#include "physics_game/box2d_manager.h"
#include "physics_game/complain.h"

namespace physics_game {

namespace FMath = physics::FMath;

namespace {
FP AngleOf(FVector2 offset) { return FMath::Atan2(offset.Y, offset.X) * FMath::Rad2Deg; }
}  // namespace

void Box2DAnchorRotation::Initialize() {
  initialPosition = ObjectPosition();
  CalculateWorldAnchorPoint();
  const FVector2 offset = ObjectPosition() - worldAnchorPoint;
  currentAngle = targetAngle = AngleOf(offset);
  fixedDistance = offset.Length();
  if (targetBody) TurnObject();
  isInitialized = true;
}

void Box2DAnchorRotation::OnDestroy() { Box2DManager::Instance().UnregisterAnchorRotation(this); }

void Box2DAnchorRotation::CalculateWorldAnchorPoint() {
  Box2DAnchor::CalculateWorldAnchorPoint();
  if (keepDistanceFixed) fixedDistance = FVector2::Distance(ObjectPosition(), worldAnchorPoint);
}

void Box2DAnchorRotation::Step(FP stepTime) {
  if (!isInitialized || !needsRotationUpdate) return;
  UpdateRotation(stepTime);
  UpdatePosition();
  if (FP::Abs(rotationSpeed) > Tolerance || FP::Abs(currentAngle - targetAngle) > Tolerance) return;
  needsRotationUpdate = false;
  RestObject();
}

void Box2DAnchorRotation::UpdateRotation(FP stepTime) {
  if (FP::Abs(rotationSpeed) > Tolerance) {
    targetAngle += rotationSpeed * stepTime;
    const bool isPast =
        rotationSpeed > FP::Zero ? targetAngle >= relativeTargetAngle : targetAngle <= relativeTargetAngle;
    if (isRelativeRotation && isPast) {
      targetAngle = relativeTargetAngle;
      EndTurn();
    }
    if (enableAngleLimits) {
      targetAngle = Limited(targetAngle);
      if (targetAngle <= minAngle || targetAngle >= maxAngle) EndTurn();
    }
  }
  currentAngle = LerpAngleFP(currentAngle, targetAngle, SmoothingOver(stepTime));
}

void Box2DAnchorRotation::UpdatePosition() {
  const FVector2 place = PlaceOnCircle();
  if (FVector2::Distance(ObjectPosition(), place) > Tolerance) {
    PlaceObject(place);
    isRotating = true;
  } else {
    RestObject();
  }
}

void Box2DAnchorRotation::RestObject() {
  if (std::exchange(isRotating, false)) OnRotationStopped();
}

FVector2 Box2DAnchorRotation::PlaceOnCircle() const {
  const FP angle = currentAngle * FMath::Deg2Rad;
  return worldAnchorPoint + FVector2(FMath::Cos(angle), FMath::Sin(angle)) * GetDistanceToAnchor();
}

void Box2DAnchorRotation::PlaceObject(FVector2 place) {
  if (MoveObject(place)) TurnObject();
}

void Box2DAnchorRotation::TurnObject() {
  if (!updateBodyRotation) return;
  if (targetBody) targetBody->SetAngle(currentAngle.AsFloat());
  GetTransform().SetRotation(engine::Quaternion::AngleAxis(currentAngle.AsFloat(), {0, 0, 1}));
}

void Box2DAnchorRotation::EndTurn() {
  isRelativeRotation = false;
  rotationSpeed = FP::Zero;
}

FP Box2DAnchorRotation::Limited(FP angle) const {
  return enableAngleLimits ? FMath::Clamp(angle, minAngle, maxAngle) : angle;
}

FP Box2DAnchorRotation::LerpAngleFP(FP from, FP to, FP t) {
  FP way = (to - from) % 360;
  if (way > 180) way -= 360;
  else if (way < -180) way += 360;
  return from + way * FMath::Clamp01(t);
}

void Box2DAnchorRotation::SetRotationSpeed(FP speed) {
  rotationSpeed = speed;
  if (FP::Abs(speed) > Tolerance) needsRotationUpdate = true;
}

void Box2DAnchorRotation::SetTargetAngle(FP angle) {
  rotationSpeed = FP::Zero;
  targetAngle = Limited(angle);
  needsRotationUpdate = true;
}

void Box2DAnchorRotation::SetAngleLimits(bool enable, FP min, FP max) {
  enableAngleLimits = enable;
  minAngle = min;
  maxAngle = max;
}

void Box2DAnchorRotation::RotateToAngleImmediate(FP angle) {
  SetTargetAngle(angle);
  currentAngle = targetAngle;
  PlaceObject(PlaceOnCircle());
}

void Box2DAnchorRotation::RotateByAngleWithSpeed(FP delta, FP speed) {
  if (speed <= FP::Zero)
    return ComplainWarning(
        core::Format("[Box2DAnchorRotation] {0}: 旋转速度必须为正值，当前值: {1}", Name(), speed));
  const FP end = Limited(currentAngle + delta);
  if (enableAngleLimits) delta = end - currentAngle;
  if (FP::Abs(delta) < Tolerance) return EndTurn();
  isRelativeRotation = true;
  relativeTargetAngle = end;
  rotationSpeed = delta > FP::Zero ? speed : -speed;
  targetAngle = currentAngle;
  needsRotationUpdate = true;
}

void Box2DAnchorRotation::SetFixedDistance(FP distance) {
  fixedDistance = FMath::Max(FP(0.1f), distance);
  keepDistanceFixed = true;
}

void Box2DAnchorRotation::StopRotation() {
  targetAngle = currentAngle;
  rotationSpeed = FP::Zero;
  needsRotationUpdate = true;
}

void Box2DAnchorRotation::ResetToInitial() {
  if (isInitialized) RotateToAngleImmediate(AngleOf(initialPosition - worldAnchorPoint));
}

FP Box2DAnchorRotation::GetDistanceToAnchor() const {
  return keepDistanceFixed ? fixedDistance : FVector2::Distance(ObjectPosition(), worldAnchorPoint);
}

}  // namespace physics_game
