#include "physics/revolute_joint.h"

namespace physics {

void RevoluteJointDef::Initialize(Body& bA, Body& bB, FVector2 anchor) {
  BodyA = &bA;
  BodyB = &bB;
  LocalAnchorA = bA.GetLocalPoint(anchor);
  LocalAnchorB = bB.GetLocalPoint(anchor);
  ReferenceAngle = bB.GetAngle() - bA.GetAngle();
}

RevoluteJoint::RevoluteJoint(const RevoluteJointDef& def)
    : Joint(def),
      LocalAnchorA(def.LocalAnchorA),
      LocalAnchorB(def.LocalAnchorB),
      ReferenceAngle(def.ReferenceAngle),
      _enableLimit(def.EnableLimit),
      _enableMotor(def.EnableMotor),
      _lowerAngle(def.LowerAngle),
      _upperAngle(def.UpperAngle),
      _maxMotorTorque(def.MaxMotorTorque),
      _motorSpeed(def.MotorSpeed) {}

void RevoluteJoint::InitVelocityConstraints(const SolverData& data) {
  _a.Load(*BodyA);
  _b.Load(*BodyB);
  const FP angleA = data.Positions[_a.Index].Angle;
  const FP angleB = data.Positions[_b.Index].Angle;
  _a.Turn(LocalAnchorA, angleA);
  _b.Turn(LocalAnchorB, angleB);
  _K = PointResponse();

  _axialMass = _a.InvInertia + _b.InvInertia;
  if (_axialMass > FP::Zero) _axialMass = FP::One / _axialMass;
  _angle = angleB - angleA - ReferenceAngle;
  if (!_enableLimit || IsRotationFixed()) _lowerImpulse = _upperImpulse = FP::Zero;
  if (!_enableMotor || IsRotationFixed()) _motorImpulse = FP::Zero;

  if (!data.Step.WarmStarting) {
    _impulse = FVector2::Zero;
    _motorImpulse = _lowerImpulse = _upperImpulse = FP::Zero;
    return;
  }
  _impulse *= data.Step.DtRatio;
  _motorImpulse *= data.Step.DtRatio;
  _lowerImpulse *= data.Step.DtRatio;
  _upperImpulse *= data.Step.DtRatio;
  const FP axialImpulse = _motorImpulse + _lowerImpulse - _upperImpulse;
  _a.Pull(data.Velocities[_a.Index], _impulse, axialImpulse);
  _b.Push(data.Velocities[_b.Index], _impulse, axialImpulse);
}

void RevoluteJoint::SolveVelocityConstraints(const SolverData& data) {
  Velocity& a = data.Velocities[_a.Index];
  Velocity& b = data.Velocities[_b.Index];

  if (_enableMotor && !IsRotationFixed()) {
    const FP old = _motorImpulse;
    const FP limit = data.Step.Dt * _maxMotorTorque;
    _motorImpulse = MathUtils::Clamp(old + -_axialMass * (b.W - a.W - _motorSpeed), -limit, limit);
    Spin(a, b, _motorImpulse - old);
  }

  if (_enableLimit && !IsRotationFixed()) {
    const FP lower = _lowerImpulse;
    const FP lowerBias = FP::Max(_angle - _lowerAngle, FP::Zero) * data.Step.InvDt;
    _lowerImpulse = FP::Max(lower + -_axialMass * (b.W - a.W + lowerBias), FP::Zero);
    Spin(a, b, _lowerImpulse - lower);

    const FP upper = _upperImpulse;
    const FP upperBias = FP::Max(_upperAngle - _angle, FP::Zero) * data.Step.InvDt;
    _upperImpulse = FP::Max(upper + -_axialMass * (a.W - b.W + upperBias), FP::Zero);
    const FP impulse = _upperImpulse - upper;
    a.W += _a.InvInertia * impulse;
    b.W -= _b.InvInertia * impulse;
  }

  const FVector2 impulse = _K.Solve(-(_b.VelocityAtAnchor(b) - _a.VelocityAtAnchor(a)));
  _impulse += impulse;
  _a.Pull(a, impulse);
  _b.Push(b, impulse);
}

bool RevoluteJoint::SolvePositionConstraints(const SolverData& data) {
  Position& positionA = data.Positions[_a.Index];
  Position& positionB = data.Positions[_b.Index];

  FP angularError;
  if (_enableLimit && !IsRotationFixed()) {
    const FP max = Settings::MaxAngularCorrection;
    const FP angle = positionB.Angle - positionA.Angle - ReferenceAngle;
    FP c;
    if (FP::Abs(_upperAngle - _lowerAngle) < 2 * Settings::AngularSlop)
      c = MathUtils::Clamp(angle - _lowerAngle, -max, max);
    else if (angle <= _lowerAngle)
      c = MathUtils::Clamp(angle - _lowerAngle + Settings::AngularSlop, -max, FP::Zero);
    else if (angle >= _upperAngle)
      c = MathUtils::Clamp(angle - _upperAngle - Settings::AngularSlop, FP::Zero, max);
    const FP impulse = -_axialMass * c;
    positionA.Angle -= _a.InvInertia * impulse;
    positionB.Angle += _b.InvInertia * impulse;
    angularError = FP::Abs(c);
  }

  _a.Turn(LocalAnchorA, positionA.Angle);
  _b.Turn(LocalAnchorB, positionB.Angle);
  const FVector2 c = positionB.Center + _b.R - positionA.Center - _a.R;
  const FVector2 impulse = -PointResponse().Solve(c);
  _a.Pull(positionA, impulse);
  _b.Push(positionB, impulse);
  return IsClosed(c) && angularError <= Settings::AngularSlop;
}

}  // namespace physics
