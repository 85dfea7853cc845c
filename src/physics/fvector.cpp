#include "physics/fvector.h"

#include <charconv>

namespace physics {

namespace {

std::string Text(FP value) {
  char buffer[32];
  return {buffer, std::to_chars(buffer, buffer + sizeof buffer, value.AsFloat()).ptr};
}

}  // namespace

std::string FVector2::ToString() const { return "(" + Text(X) + ", " + Text(Y) + ")"; }

std::string Transform::ToString() const {
  return "position " + Position.ToString() + ", rotation (" + Text(Rotation.Cos) + ", " + Text(Rotation.Sin) + ")";
}

}  // namespace physics
