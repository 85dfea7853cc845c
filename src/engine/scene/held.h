// A value of somebody else that a mover holds for a while: the size of a pressed button, the colour of a picture that
// fades. Scripts and other components may write it meanwhile, and what they write counts: it becomes the resting value,
// and stands there when the mover lets go.
//
//   _size.Show(place.localScale, _size.Rest(place.localScale) * 0.9f);  // takes hold at the first time
//   _size.LetGo(place.localScale);
#pragma once

#include <optional>

#include "engine/math.h"

namespace engine {

template <class T, bool IsShifted = false>
class Held {
 public:
  explicit operator bool() const { return _hold.has_value(); }

  // What `value`, as it stands now, would be without the mover.
  T Rest(const T& value) const {
    if (!_hold || value == _hold->shown) return _hold ? _hold->rest : value;
    if constexpr (IsShifted) return _hold->rest + (value - _hold->shown);
    else return value;
  }

  void Show(T& value, const T& shown) {
    _hold = {Rest(value), shown};
    value = shown;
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
