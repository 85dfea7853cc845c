// The root of the physics engine: owns all bodies, joints and contacts, steps them and answers queries about
// them. Own it by a shared_ptr if a callback may drop it: a world that is dropped or disposed while one of its
// operations runs goes when that operation ends.
//
// Users include this, `body.h`, `shapes.h`, the kinds of joints and the numbers (`fp.h`, `fvector.h`); all other
// headers of the folder are the engine's inner parts.
#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <utility>
#include <vector>

#include "physics/body.h"
#include "physics/contact_manager.h"
#include "physics/island.h"
#include "physics/joint.h"
#include "physics/roster.h"
#include "physics/time_of_impact.h"
#include "physics/world_callbacks.h"

namespace physics {

// Milliseconds that the parts of the last step took; the simulation never reads them.
struct Profile {
  float Step = 0, Collide = 0, Solve = 0, Broadphase = 0, SolveTOI = 0;
};

class World final : public std::enable_shared_from_this<World> {
 public:
  World() : World(FVector2(0, -10)) {}
  explicit World(FVector2 gravity);
  ~World();
  World(const World&) = delete;
  World& operator=(const World&) = delete;

  FVector2 Gravity;
  bool ContinuousPhysics = true;
  bool SubStepping = false;  // at most one sub-step of the continuous pass per step
  bool WarmStarting = true;
  bool IsAutoClearForces = true;
  bool HasNewContacts = false;  // the next step first looks for new pairs
  IDestructionListener* DestructionListener = nullptr;
  physics::Profile Profile;
  physics::ToiProfile* ToiProfile = nullptr;
  physics::GJkProfile* GJkProfile = nullptr;
  void* Drawer = nullptr;  // kept for a debug view; the engine never draws
  physics::ContactManager ContactManager;

  // The world owns none of its listeners and filters; they must outlive it or be taken away.
  void SetContactListener(IContactListener* listener) { ContactManager.ContactListener = listener; }
  void SetContactFilter(IContactFilter* filter) { ContactManager.ContactFilter = filter; }
  bool AllowSleep() const { return _allowSleep; }
  void SetAllowSleep(bool value);
  // True while a step runs; creating and destroying is refused then.
  bool IsLocked() const { return _isLocked; }
  bool IsDisposed() const { return _disposed || _disposeWish; }

  // Newest first.
  std::vector<std::shared_ptr<Body>> BodyList() const;
  std::vector<std::shared_ptr<Joint>> JointList() const { return {_joints.rbegin(), _joints.rend()}; }
  int BodyCount() const { return _bodies.Count(); }

  std::shared_ptr<Body> CreateBody(const BodyDef& def);
  bool DestroyBody(Body* body);
  std::shared_ptr<Joint> CreateJoint(const JointDef& def);
  void DestroyJoint(Joint* joint);
  bool HasJoint(const Joint* joint) const { return joint && joint->_world == this; }
  void ClearForces();

  void Step(FP dt, std::int32_t velocityIterations, std::int32_t positionIterations);

  void QueryAABB(IQueryCallback& callback, const AABB& aabb);
  void RayCast(IRayCastCallback& callback, FVector2 point1, FVector2 point2);

  void Dispose();

 private:
  friend class Body;
  friend class ContactManager;

  // Spans every operation that calls back. What callbacks destroy stays in memory until the outermost ends.
  class Operation {
   public:
    explicit Operation(World& world) : _self(world.weak_from_this().lock()), _world(world) { ++_world._operations; }
    ~Operation() {
      if (--_world._operations == 0) _world.FinishOperations();
    }
    Operation(const Operation&) = delete;

   private:
    std::shared_ptr<World> _self;
    World& _world;
  };

  // Marks of the body list: awake bodies, and those with island flags or an advanced sweep to reset.
  enum { Awake, Touched };

  void FinishOperations();
  static void FilterContacts(const Body& bodyA, const Body& bodyB);
  void Touch(Body& body) { _bodies.Mark(Touched, body.Slot); }
  void Advance(FP dt, std::int32_t velocityIterations, std::int32_t positionIterations);
  void Solve(const TimeStep& step);
  void SolveTOI(const TimeStep& step);
  Contact* FindFirstImpact(FP& minAlpha);
  bool ComputeImpact(Contact& contact);
  bool SolveImpact(const TimeStep& step, Contact& contact, FP minAlpha);
  void Recover();

  FP _invDt0;
  bool _stepComplete = true;
  bool _isLocked = false;
  bool _allowSleep = true;
  std::atomic<bool> _disposed = false;
  bool _disposeWish = false;
  int _operations = 0;
  Roster<Body, 2> _bodies;
  std::vector<std::shared_ptr<Joint>> _joints;  // oldest first
  std::vector<std::shared_ptr<void>> _destroyed;
  std::vector<std::pair<std::shared_ptr<Body>, bool>> _enabledWishes;
  std::vector<Body*> _solveStack;
  Island _solveIsland;
};

}  // namespace physics
