// Base of everything that gives a game object behaviour. A component overrides the hooks that it needs; the player
// calls only those that are overridden, so the rest cost nothing. Hooks are public for that reason.
//
// Order: OnCreate (when added to an active object, else at its first activation; fields are set by then), OnEnable,
// OnStart (before its first frame), then each frame the steps, at last OnDisable and OnDestroy. While OnDestroy runs,
// the component still counts as alive.
#pragma once

#include <string_view>

#include "engine/object.h"
#include "engine/routine.h"

namespace engine {

class GameObject;
class Transform;
struct ComponentType;

class Component : public Object {
 public:
  virtual void OnCreate() {}
  virtual void OnEnable() {}
  virtual void OnStart() {}
  virtual void OnFixedStep() {}
  virtual void OnFrame() {}
  virtual void OnLateFrame() {}
  virtual void OnDisable() {}
  virtual void OnDestroy() {}

  virtual void OnLowMemory() {}
  virtual void OnFocus(bool) {}
  virtual void OnPause(bool) {}
  virtual void OnQuit() {}
  // A message sent by name to the game object; false = not understood.
  virtual bool OnMessage(std::string_view /*name*/, std::string_view /*text*/) { return false; }

  GameObject& Owner() const { return *_owner; }
  Transform& GetTransform() const;
  const ComponentType& Type() const { return *_type; }
  const std::string& Name() const override;
  void SetName(std::string name) override;

  // A disabled component gets no steps, but its routines run on; those end with the object's activity.
  bool Enabled() const { return _enabled; }
  void SetEnabled(bool enabled);
  bool IsActiveAndEnabled() const;

  // On an inactive object nothing starts: an error line and an empty handle.
  RoutineHandle StartRoutine(Routine routine);
  RoutineHandle StartRoutine(std::function<Routine()> routine);
  // Leaves routines of other hosts alone.
  void StopRoutine(const RoutineHandle& routine);
  void StopAllRoutines();

 private:
  friend class GameObject;
  friend class Player;
  bool MayStartRoutine();
  void Create();
  void UpdateActivity(bool active);
  void Start();

  GameObject* _owner = nullptr;
  const ComponentType* _type = nullptr;
  bool _enabled = true, _created = false, _running = false, _started = false, _hostsRoutines = false;
};

}  // namespace engine
