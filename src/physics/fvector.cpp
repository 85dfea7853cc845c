#include "physics/fvector.h"

#include <charconv>

namespace physics {

namespace {

std::string PairText(FP a, FP b) {
  std::string text = "(";
  char buffer[32];
  text.append(buffer, std::to_chars(buffer, buffer + sizeof buffer, a.AsFloat()).ptr).append(", ");
  return text.append(buffer, std::to_chars(buffer, buffer + sizeof buffer, b.AsFloat()).ptr).append(")");
}

}  // namespace

std::string FVector2::ToString() const { return PairText(X, Y); }

std::string Transform::ToString() const {
  return "position " + Position.ToString() + ", rotation " + PairText(Rotation.Cos, Rotation.Sin);
}

}  // namespace physics
