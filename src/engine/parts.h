// Services that live as long as the player: each is made at its first use and goes with the player, the newest first, so
// a service may rely on those that it asked for when it was made. Main thread only.
//
//   class Sounds {                                   // needs a default constructor, nothing else
//    public:
//     static Sounds& Instance() { return engine::Part<Sounds>(); }
//   };
//
// One that may call any other, as scripts can, ends before all others: static constexpr bool EndsFirst = true;
#pragma once

#include <algorithm>
#include <cstddef>
#include <iterator>
#include <memory>
#include <vector>

namespace engine {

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
    _made.push_back({Place<T>(), requires { T::EndsFirst; }, std::move(made)});
    return part;
  }

  // Null when nobody has asked for it yet, or when it is gone.
  template <class T>
  T* Find() {
    const size_t place = Place<T>();
    if (place >= _places.size()) _places.resize(place + 1);
    return static_cast<T*>(_places[place]);
  }

  // Ends one before its time; the next use makes a new one. Whoever runs inside it may hold it by `shared_from_this`.
  template <class T>
  void Drop() {
    const auto found = std::ranges::find(_made, Place<T>(), &Made::place);
    if (found != _made.end()) End(found);
  }

  // A part that another one needs in its last moments is made once more, and goes too.
  void Clear() {
    while (!_made.empty()) {
      const auto first = std::ranges::find(_made, true, &Made::endsFirst);
      End(first == _made.end() ? std::prev(first) : first);
    }
  }

 private:
  struct Made {
    size_t place;
    bool endsFirst;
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

  // It can still be found while its destructor runs.
  void End(std::vector<Made>::iterator which) {
    Made ending = std::move(*which);
    _made.erase(which);
    ending.part.reset();
    _places[ending.place] = nullptr;
  }

  std::vector<Made> _made;  // in order
  std::vector<void*> _places;
};

// The current player's.
Parts& CurrentParts();

template <class T>
T& Part() { return CurrentParts().Get<T>(); }

}  // namespace engine
