// A value of somebody else that a mover holds for a while: the size of a pressed button, the colour of a picture that
// fades. Scripts and other components may write it meanwhile, and what they write counts: it becomes the resting value,
// and stands there when the mover lets go.
//
//   _size.Show(place.localScale, _size.Rest(place.localScale) * 0.9f);  // takes hold at the first time
//   _size.LetGo(place.localScale);
#pragma once

#include <cmath>
#include <optional>

#include "engine/math.h"

namespace engine {

// Axes and channels count each by itself: who fades a dimmed picture writes the hue that it finds. Another parent of
// the same size changes a size by its rounding only.
template <class T>
T RestOf(const T& rest, const T& shown, const T& value) {
  return value == shown ? rest : value;
}
inline float RestOf(float rest, float shown, float value) {
  return std::abs(value - shown) <= 1e-5f * std::abs(shown) ? rest : value;
}
inline Vector3 RestOf(const Vector3& rest, const Vector3& shown, const Vector3& value) {
  return {RestOf(rest.x, shown.x, value.x), RestOf(rest.y, shown.y, value.y), RestOf(rest.z, shown.z, value.z)};
}
inline Color RestOf(const Color& rest, const Color& shown, const Color& value) {
  return {RestOf(rest.r, shown.r, value.r), RestOf(rest.g, shown.g, value.g), RestOf(rest.b, shown.b, value.b),
          RestOf(rest.a, shown.a, value.a)};
}

template <class T, bool IsShifted = false>
class Held {
 public:
  explicit operator bool() const { return _hold.has_value(); }

  // What `value`, as it stands now, would be without the mover.
  T Rest(const T& value) const {
    if (!_hold) return value;
    if constexpr (IsShifted) return _hold->rest + (value - _hold->shown);
    else return RestOf(_hold->rest, _hold->shown, value);
  }

  void Show(T& value, const T& shown) {
    _hold = {Rest(value), shown};
    value = shown;
  }

  // For movers that work through others, such as tweens: before they begin, and when they have brought the value there.
  void Take(const T& value) { _hold = {Rest(value), value}; }
  void Follow(const T& value) {
    if (_hold) _hold->shown = value;
  }

  void LetGo(T& value) {
    value = Rest(value);
    _hold.reset();
  }
  // As it stands, for good.
  void Forget() { _hold.reset(); }

 private:
  struct Hold {
    T rest, shown;
  };
  std::optional<Hold> _hold;
};

// Others shift places rather than set them: an animal walks on while its picture slides in.
using HeldPlace = Held<Vector3, true>;

}  // namespace engine
