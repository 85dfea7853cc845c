// What one step hands to the island, the contact solver and the joints.
#pragma once

#include <cstdint>

#include "physics/fvector.h"

namespace physics {

struct TimeStep {
  FP Dt, InvDt;
  FP DtRatio;  // this step's time × the former step's inverse time
  std::int32_t VelocityIterations = 0, PositionIterations = 0;
  bool WarmStarting = false;
};

struct Position {
  FVector2 Center;
  FP Angle;
};

struct Velocity {
  FVector2 V;
  FP W;
};

// One entry per body of the island, at its IslandIndex.
struct SolverData {
  TimeStep Step;
  Position* Positions = nullptr;
  Velocity* Velocities = nullptr;
};

}  // namespace physics
