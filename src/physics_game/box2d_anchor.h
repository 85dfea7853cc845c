// A component that moves its object and the object's body along a path of its own, without forces. Scripts register it
// with `Box2DManager`, which steps it after all bodies.
#pragma once

#include "engine/component.h"
#include "physics/fp.h"

namespace physics_game {

class Box2DAnchor : public engine::Component {
 public:
  // At each registration.
  virtual void Initialize() = 0;
  virtual void Step(physics::FP stepTime) = 0;
};

}  // namespace physics_game
