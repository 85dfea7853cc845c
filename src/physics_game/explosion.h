// What all explosions share: rays all round, and a strength that falls with the distance.
#pragma once

#include "physics_game/fixed_point.h"

namespace physics_game {

// The direction of the index-th ray, five degrees after the one before.
inline FVector2 BoomDirection(int index) {
  const FP angle = FP(5) * FP(index) * DegreesToRadians;
  return FVector2(FP::Cos(angle), FP::Sin(angle)).normalized();
}

inline FP BoomStrength(FP force, FP distance, FP radius) {
  return force * FP::Max(FP(0.2f), FP::One - distance / radius);
}

}  // namespace physics_game
