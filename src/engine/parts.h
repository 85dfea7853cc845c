// Services that live as long as the player: each is made at its first use and goes with the player, the newest first,
// so a service may rely on those that it asked for when it was made. Main thread only.
//
//   class Sounds {                                   // needs a default constructor, nothing else
//    public:
//     static Sounds& Instance() { return engine::Part<Sounds>(); }
//   };
//
// One that may call any other, as scripts do, ends before them; one that every other may call, as the log, after them:
//
//   static constexpr engine::Turn ends = engine::Turn::First;
#pragma once

#include <algorithm>
#include <cstddef>
#include <iterator>
#include <memory>
#include <vector>

namespace engine {

enum class Turn { First, Usual, Last };

class Parts {
 public:
  Parts() = default;
  ~Parts() { Clear(); }
  Parts(const Parts&) = delete;
  Parts& operator=(const Parts&) = delete;

  template <class T>
  T& Get() {
    if (T* found = Find<T>()) return *found;
    auto made = std::make_shared<T>();
    T& part = *made;
    _places[Place<T>()] = &part;
    _made.push_back({Place<T>(), TurnOf<T>(), std::move(made)});
    return part;
  }

  // Null when nobody has asked for it yet, or when it is gone.
  template <class T>
  T* Find() {
    const size_t place = Place<T>();
    if (place >= _places.size()) _places.resize(place + 1);
    return static_cast<T*>(_places[place]);
  }

  // For one that ends before its time: it lives on as long as the caller holds it, while the next use makes a new one.
  // Null when there is none.
  template <class T>
  std::shared_ptr<T> Take() {
    const auto found = std::ranges::find(_made, Place<T>(), &Made::place);
    if (found == _made.end()) return nullptr;
    const auto taken = std::static_pointer_cast<T>(std::move(found->part));
    _places[found->place] = nullptr;
    _made.erase(found);
    return taken;
  }

  // A part that another one needs in its last moments is made once more, and goes too.
  void Clear() {
    while (!_made.empty()) {
      const auto next = std::ranges::min_element(_made.rbegin(), _made.rend(), {}, &Made::ends);  // the newest of those
      Made ending = std::move(*next);
      _made.erase(std::prev(next.base()));
      ending.part.reset();  // while its destructor runs, it can still be found
      _places[ending.place] = nullptr;
    }
  }

 private:
  struct Made {
    size_t place;
    Turn ends;
    std::shared_ptr<void> part;
  };

  static size_t NextPlace() {
    static size_t count = 0;
    return count++;
  }
  template <class T>
  static size_t Place() {
    static const size_t place = NextPlace();
    return place;
  }

  template <class T>
  static constexpr Turn TurnOf() {
    if constexpr (requires { T::ends; }) return T::ends;
    else return Turn::Usual;
  }

  std::vector<Made> _made;  // in order
  std::vector<void*> _places;
};

// The current player's.
Parts& CurrentParts();

template <class T>
T& Part() { return CurrentParts().Get<T>(); }

}  // namespace engine
