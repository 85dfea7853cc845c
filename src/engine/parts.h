// Services that live as long as the player: each is made at its first use and goes with the player, the newest first, so
// a service may rely on those that it asked for when it was made. Main thread only.
//
//   class Sounds {                                   // needs a default constructor, nothing else
//    public:
//     static Sounds& Instance() { return engine::Part<Sounds>(); }
//   };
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
    auto made = std::make_unique<Made<T>>(Place<T>());
    T& part = made->part;
    _places[made->place] = &part;
    _made.push_back(std::move(made));
    return part;
  }

  // Null when nobody has asked for it yet, or when it is gone.
  template <class T>
  T* Find() {
    const size_t place = Place<T>();
    if (place >= _places.size()) _places.resize(place + 1);
    return static_cast<T*>(_places[place]);
  }

  // Ends one before its time; the next use makes a new one.
  template <class T>
  void Drop() {
    const auto found = std::ranges::find(_made, Place<T>(), &AnyMade::place);
    if (found != _made.end()) End(found);
  }

  // A part that another one needs in its last moments is made once more, and goes too.
  void Clear() { while (!_made.empty()) End(std::prev(_made.end())); }

 private:
  struct AnyMade {
    explicit AnyMade(size_t at) : place(at) {}
    virtual ~AnyMade() = default;
    const size_t place;
  };
  template <class T>
  struct Made final : AnyMade {
    using AnyMade::AnyMade;
    T part;
  };
  using List = std::vector<std::unique_ptr<AnyMade>>;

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
  void End(List::iterator which) {
    std::unique_ptr<AnyMade> ending = std::move(*which);
    _made.erase(which);
    const size_t place = ending->place;
    ending.reset();
    _places[place] = nullptr;
  }

  List _made;  // in order
  std::vector<void*> _places;
};

// The current player's.
Parts& CurrentParts();

template <class T>
T& Part() { return CurrentParts().Get<T>(); }

}  // namespace engine
