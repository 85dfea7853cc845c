// The mathematical functions of another C library, for the program `test_same_battle`. C libraries may round to either
// of the two numbers next to the exact result. This machine's C library nearly always returns the nearer one. The
// functions below always return the other one, unless the result is exact.
#include <cmath>
#include <limits>

template <class T>
static T FartherNumber(long double exact) {
  const T nearer = T(exact), infinity = std::numeric_limits<T>::infinity();
  return nearer == exact ? nearer : std::nextafter(nearer, exact > nearer ? infinity : -infinity);
}

#define REPLACE(name)                                                          \
  double name(double x) noexcept { return FartherNumber<double>(name##l(x)); } \
  float name##f(float x) noexcept { return FartherNumber<float>(name##l(x)); }
#define REPLACE_WITH_TWO_ARGUMENTS(name)                                                    \
  double name(double x, double y) noexcept { return FartherNumber<double>(name##l(x, y)); } \
  float name##f(float x, float y) noexcept { return FartherNumber<float>(name##l(x, y)); }

extern "C" {
REPLACE(sin)
REPLACE(cos)
REPLACE(tan)
REPLACE(asin)
REPLACE(acos)
REPLACE(atan)
REPLACE(exp)
REPLACE(exp2)
REPLACE(log)
REPLACE(log2)
REPLACE_WITH_TWO_ARGUMENTS(atan2)
REPLACE_WITH_TWO_ARGUMENTS(hypot)
REPLACE_WITH_TWO_ARGUMENTS(pow)

// Compilers combine a sine and a cosine of the same angle into one call.
void sincos(double x, double* sine, double* cosine) noexcept {
  *sine = FartherNumber<double>(sinl(x));
  *cosine = FartherNumber<double>(cosl(x));
}
void sincosf(float x, float* sine, float* cosine) noexcept {
  *sine = FartherNumber<float>(sinl(x));
  *cosine = FartherNumber<float>(cosl(x));
}
}
