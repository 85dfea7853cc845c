#include "physics/weld_joint.h"

namespace physics {

void WeldJointDef::Initialize(Body& bA, Body& bB, FVector2 anchor) {
  BodyA = &bA;
  BodyB = &bB;
  LocalAnchorA = bA.GetLocalPoint(anchor);
  LocalAnchorB = bB.GetLocalPoint(anchor);
  ReferenceAngle = bB.GetAngle() - bA.GetAngle();
}

WeldJoint::WeldJoint(const WeldJointDef& def)
    : Joint(def),
      Stiffness(def.Stiffness),
      Damping(def.Damping),
      _localAnchorA(def.LocalAnchorA),
      _localAnchorB(def.LocalAnchorB),
      _referenceAngle(def.ReferenceAngle) {}

Matrix3x3 WeldJoint::Response() const {
  const Matrix2x2 point = PointResponse();
  const FP iA = _a.InvInertia, iB = _b.InvInertia;
  const FP k13 = -_a.R.Y * iA - _b.R.Y * iB;
  const FP k23 = _a.R.X * iA + _b.R.X * iB;
  return {{point.Ex.X, point.Ex.Y, k13}, {point.Ey.X, point.Ey.Y, k23}, {k13, k23, iA + iB}};
}

void WeldJoint::InitVelocityConstraints(const SolverData& data) {
  _a.Load(*BodyA);
  _b.Load(*BodyB);
  const FP angleA = data.Positions[_a.Index].Angle;
  const FP angleB = data.Positions[_b.Index].Angle;
  _a.Turn(_localAnchorA, angleA);
  _b.Turn(_localAnchorB, angleB);

  const Matrix3x3 k = Response();
  _gamma = _bias = FP::Zero;
  if (Stiffness > FP::Zero) {
    k.GetInverse22(_mass);
    const FP h = data.Step.Dt;
    _gamma = InverseOrZero(h * (Damping + h * Stiffness));
    _bias = (angleB - angleA - _referenceAngle) * h * Stiffness * _gamma;
    _mass.Ez.Z = InverseOrZero(k.Ez.Z + _gamma);
  } else if (k.Ez.Z == FP::Zero) {
    k.GetInverse22(_mass);
  } else {
    k.GetSymInverse33(_mass);
  }

  if (!data.Step.WarmStarting) {
    _impulse = FVector3::Zero;
    return;
  }
  _impulse *= data.Step.DtRatio;
  const FVector2 p(_impulse.X, _impulse.Y);
  _a.Pull(data.Velocities[_a.Index], p, _impulse.Z);
  _b.Push(data.Velocities[_b.Index], p, _impulse.Z);
}

void WeldJoint::SolveVelocityConstraints(const SolverData& data) {
  Velocity& a = data.Velocities[_a.Index];
  Velocity& b = data.Velocities[_b.Index];
  FVector3 impulse;
  if (Stiffness > FP::Zero) {
    const FP angular = -_mass.Ez.Z * (b.W - a.W + _bias + _gamma * _impulse.Z);
    a.W -= _a.InvInertia * angular;
    b.W += _b.InvInertia * angular;
    const FVector2 linear = -MathUtils::Mul22(_mass, _b.VelocityAtAnchor(b) - _a.VelocityAtAnchor(a));
    _a.Pull(a, linear);
    _b.Push(b, linear);
    impulse = {linear.X, linear.Y, angular};
  } else {
    const FVector2 c = _b.VelocityAtAnchor(b) - _a.VelocityAtAnchor(a);
    impulse = -MathUtils::Mul(_mass, FVector3(c.X, c.Y, b.W - a.W));
    _a.Pull(a, {impulse.X, impulse.Y}, impulse.Z);
    _b.Push(b, {impulse.X, impulse.Y}, impulse.Z);
  }
  _impulse += impulse;
}

bool WeldJoint::SolvePositionConstraints(const SolverData& data) {
  Position& positionA = data.Positions[_a.Index];
  Position& positionB = data.Positions[_b.Index];
  _a.Turn(_localAnchorA, positionA.Angle);
  _b.Turn(_localAnchorB, positionB.Angle);
  const Matrix3x3 k = Response();
  const FVector2 c = positionB.Center + _b.R - positionA.Center - _a.R;

  FP angularError;
  FVector3 impulse;
  if (Stiffness > FP::Zero || k.Ez.Z <= FP::Zero) {
    const FVector2 linear = -k.Solve22(c);
    impulse = {linear.X, linear.Y, 0};
    if (Stiffness <= FP::Zero) angularError = FP::Abs(positionB.Angle - positionA.Angle - _referenceAngle);
  } else {
    const FP angle = positionB.Angle - positionA.Angle - _referenceAngle;
    angularError = FP::Abs(angle);
    impulse = -k.Solve33({c.X, c.Y, angle});
  }
  _a.Pull(positionA, {impulse.X, impulse.Y}, impulse.Z);
  _b.Push(positionB, {impulse.X, impulse.Y}, impulse.Z);
  return IsClosed(c) && angularError <= Settings::AngularSlop;
}

}  // namespace physics
