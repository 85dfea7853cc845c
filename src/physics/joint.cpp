#include "physics/joint.h"

#include "physics/distance_joint.h"
#include "physics/revolute_joint.h"
#include "physics/weld_joint.h"

namespace physics {

std::shared_ptr<Joint> Joint::Create(const JointDef& def) {
  if (auto* distance = dynamic_cast<const DistanceJointDef*>(&def)) return std::make_shared<DistanceJoint>(*distance);
  if (auto* weld = dynamic_cast<const WeldJointDef*>(&def)) return std::make_shared<WeldJoint>(*weld);
  if (auto* revolute = dynamic_cast<const RevoluteJointDef*>(&def)) return std::make_shared<RevoluteJoint>(*revolute);
  RaiseArgumentOutOfRange("JointType", "There is no joint for this definition.");
}

namespace {

std::shared_ptr<Body> Hold(Body* body) {
  if (!body) throw NullReferenceError("A joint needs two bodies.");
  return body->shared_from_this();
}

}  // namespace

Joint::Joint(const JointDef& def)
    : BodyA(Hold(def.BodyA)),
      BodyB(Hold(def.BodyB)),
      CollideConnected(def.CollideConnected),
      JointType(def.JointType),
      UserData(def.UserData) {}

void Joint::Side::Load(const Body& body) {
  Index = body.IslandIndex;
  LocalCenter = body.Sweep.LocalCenter;
  InvMass = body.InvMass;
  InvInertia = body.InverseInertia;
}

Matrix2x2 Joint::PointResponse() const {
  const FP m = _a.InvMass + _b.InvMass;
  const FP iA = _a.InvInertia, iB = _b.InvInertia;
  const FVector2 rA = _a.R, rB = _b.R;
  const FP k12 = -rA.Y * rA.X * iA - rB.Y * rB.X * iB;
  return {{m + rA.Y * rA.Y * iA + rB.Y * rB.Y * iB, k12}, {k12, m + rA.X * rA.X * iA + rB.X * rB.X * iB}};
}

}  // namespace physics
