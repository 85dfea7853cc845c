#include "physics/errors.h"

namespace physics {

void RaiseDivideByZero() { throw DivideByZeroError("Attempted to divide by zero."); }

void RaiseArgumentOutOfRange(const char* argument, const char* message) {
  throw ArgumentOutOfRangeError(argument, message);
}

void RaiseIndexOutOfRange() { throw IndexOutOfRangeError("Index was outside the bounds of the array."); }

}  // namespace physics
