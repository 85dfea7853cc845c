// Base of everything that a Ref can name. Scenes own game objects, game objects own components, bundles and
// `Assets` own assets; nobody else deletes one.
#pragma once

#include <string>

#include "engine/scene/ref.h"

namespace engine {

class Object {
 public:
  Object();
  virtual ~Object();
  Object(const Object&) = delete;
  Object& operator=(const Object&) = delete;

  virtual const std::string& Name() const = 0;
  virtual void SetName(std::string name) = 0;

  // Unique within the process and never reused.
  int InstanceId() const { return _instanceId; }
  uint32_t Holders() const { return _anchor ? _anchor->holders : 0; }
  // Null once it is gone.
  Holds* GetHolds() const { return _anchor ? &_anchor->holds : nullptr; }
  // Who is met from now on is somebody else: he comes out of a pool, or is in the next fight.
  void EndLife() const { ++_anchor->lives; }

 protected:
  // From here on every Ref reads as missing; the memory may live on until the frame ends.
  void Forget();

 private:
  friend class AnyRef;
  friend class GameObject;
  friend class Player;
  Anchor* _anchor;  // null once forgotten
  int _instanceId;
  bool _isDoomed = false;  // goes at the end of the frame
};

// All but components, which go by the name of their game object.
class NamedObject : public Object {
 public:
  const std::string& Name() const override { return _name; }
  void SetName(std::string name) override { _name = std::move(name); }

 private:
  std::string _name;
};

}  // namespace engine
