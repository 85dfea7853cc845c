// What content has set and an operation of scripts overwrites: whoever gets the object next, out of a pool, finds it as it
// came.
#pragma once

#include <optional>
#include <tuple>
#include <utility>

namespace physics_game {

template <class... T>
class ContentValues {
 public:
  // Before each change.
  void Keep(const T&... values) {
    if (!_values) _values.emplace(values...);
  }
  void GiveBack(T&... values) {
    if (const auto own = std::exchange(_values, {})) std::tie(values...) = *own;
  }

 private:
  std::optional<std::tuple<T...>> _values;
};

}  // namespace physics_game
