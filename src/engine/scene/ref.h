// Weak handles to everything that can be destroyed: scene objects, components, assets.
//
// A Ref reads as missing once its object has been destroyed, for every holder at once, and never touches freed
// memory. It also counts itself: `Assets::UnloadUnused` frees only what no Ref holds. Main thread only.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <utility>

namespace engine {

class Object;
class Hold;

// Who holds values of something for a while (`engine/scene/held.h`): the newest first.
struct Holds {
  Holds() = default;
  Holds(const Holds&) {}
  Holds& operator=(const Holds&) { return *this; }
  ~Holds() {
    if (newest) Drop();
  }
  void Drop();

  Hold* newest = nullptr;
};

// The meeting point of an object and its holders; outlives the object until the last holder has let go.
struct Anchor {
  Object* object = nullptr;
  uint32_t holders = 0;
  uint32_t lives = 0;  // that have ended (`Object::EndLife`)
  Holds holds = {};
};

// Untyped half of Ref, for code that treats all kinds alike (field lists, the script binding).
class AnyRef {
 public:
  AnyRef() = default;
  AnyRef(const Object* object);
  AnyRef(const AnyRef& other) : _anchor(other._anchor) { if (_anchor) ++_anchor->holders; }
  AnyRef(AnyRef&& other) noexcept : _anchor(std::exchange(other._anchor, nullptr)) {}
  AnyRef& operator=(AnyRef other) noexcept { std::swap(_anchor, other._anchor); return *this; }
  ~AnyRef() { if (_anchor) Release(); }

  Object* Target() const { return _anchor ? _anchor->object : nullptr; }
  explicit operator bool() const { return Target() != nullptr; }

  // Tells "was never set" from "was destroyed since".
  bool WasSet() const { return _anchor != nullptr; }
  // Stays the same after the object's death: a key for maps.
  const void* Identity() const { return _anchor; }

 protected:
  uint32_t Lives() const { return _anchor ? _anchor->lives : 0; }

 private:
  void Release();
  Anchor* _anchor = nullptr;
};

template <class T>
class Ref : public AnyRef {
 public:
  Ref() = default;
  Ref(std::nullptr_t) {}
  Ref(const T* object) : AnyRef(object) {}
  template <class U> requires std::is_convertible_v<U*, T*>
  Ref(const Ref<U>& other) : AnyRef(other) {}

  T* Get() const { return static_cast<T*>(Target()); }
  T* operator->() const { return Get(); }
  T& operator*() const { return *Get(); }

  // Equal when both name the same living object; all that is missing is equal.
  friend bool operator==(const Ref& a, const Ref& b) { return a.Target() == b.Target(); }
  friend bool operator==(const Ref& a, const T* b) { return a.Target() == static_cast<const Object*>(b); }
  friend bool operator==(const Ref& a, std::nullptr_t) { return !a; }
};

// Also tells whether that life of its object has ended since, as in a pool: then it is somebody else.
template <class T>
class LifeRef : public Ref<T> {
 public:
  LifeRef(const T* object = nullptr) : Ref<T>(object), _life(this->Lives()) {}
  bool IsOver() const { return !*this || this->Lives() != _life; }

 private:
  uint32_t _life;
};

}  // namespace engine

template <class T>
struct std::hash<engine::Ref<T>> {
  size_t operator()(const engine::Ref<T>& ref) const noexcept { return std::hash<const void*>{}(ref.Identity()); }
};

// As keys, dead objects stay apart, though == calls all that is missing equal.
template <class T>
struct std::equal_to<engine::Ref<T>> {
  bool operator()(const engine::Ref<T>& a, const engine::Ref<T>& b) const noexcept {
    return a.Identity() == b.Identity();
  }
};
