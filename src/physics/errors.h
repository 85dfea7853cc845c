// The errors that the physics engine raises. Raising them is kept out of line,
// so that the arithmetic which may fail stays small enough to be inlined.
#pragma once

#include <stdexcept>
#include <string>

namespace physics {

struct DivideByZeroError : std::domain_error {
  using std::domain_error::domain_error;
};

struct ArgumentOutOfRangeError : std::invalid_argument {
  ArgumentOutOfRangeError(const std::string& argument, const std::string& message)
      : std::invalid_argument(message), Argument(argument) {}
  std::string Argument;
};

struct IndexOutOfRangeError : std::out_of_range {
  using std::out_of_range::out_of_range;
};

struct InvalidOperationError : std::logic_error {
  using std::logic_error::logic_error;
};

// Raised when something needed is missing: a shape, a body, a collide routine for two kinds of shapes.
struct NullReferenceError : std::logic_error {
  using std::logic_error::logic_error;
};

struct NotSupportedError : std::logic_error {
  using std::logic_error::logic_error;
};

[[noreturn]] void RaiseDivideByZero();
[[noreturn]] void RaiseArgumentOutOfRange(const char* argument, const char* message);
[[noreturn]] void RaiseIndexOutOfRange();

}  // namespace physics
