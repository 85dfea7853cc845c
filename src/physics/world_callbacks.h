// What the user of a world implements: the engine reports contacts and destroyed parts here and asks which
// fixtures may touch. Contact callbacks run inside the step, while the world refuses to create and destroy.
#pragma once

#include "physics/contact.h"

namespace physics {

class Joint;

class IContactListener {
 public:
  virtual ~IContactListener() = default;
  virtual void BeginContact(Contact& contact) = 0;
  virtual void EndContact(Contact& contact) = 0;
  virtual void PreSolve(Contact& contact, const Manifold& oldManifold) = 0;
  virtual void PostSolve(Contact& contact, const ContactImpulse& impulse) = 0;
};

class IContactFilter {
 public:
  virtual ~IContactFilter() = default;
  virtual bool ShouldCollide(Fixture& fixtureA, Fixture& fixtureB) = 0;
};

// Told what goes away with a destroyed body.
class IDestructionListener {
 public:
  virtual ~IDestructionListener() = default;
  virtual void SayGoodbye(Joint& joint) = 0;
  virtual void SayGoodbye(Fixture& fixture) = 0;
};

class IQueryCallback {
 public:
  virtual ~IQueryCallback() = default;
  // False ends the query.
  virtual bool QueryCallback(Fixture& fixture) = 0;
};

class IRayCastCallback {
 public:
  virtual ~IRayCastCallback() = default;
  // Returns -1 to ignore the fixture, 0 to end the cast, the fraction to look only at nearer ones, 1 to go on.
  virtual FP RayCastCallback(Fixture& fixture, FVector2 point, FVector2 normal, FP fraction) = 0;
};

}  // namespace physics
