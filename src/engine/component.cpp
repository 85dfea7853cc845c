#include "engine/component.h"

#include "engine/console.h"
#include "engine/player.h"

namespace engine {

Transform& Component::GetTransform() const { return _owner->GetTransform(); }
const std::string& Component::Name() const { return _owner->Name(); }
void Component::SetName(std::string name) { _owner->SetName(std::move(name)); }
bool Component::IsActiveAndEnabled() const { return _enabled && _owner->ActiveInHierarchy(); }

void Component::SetEnabled(bool enabled) {
  _enabled = enabled;
  UpdateActivity(_owner->ActiveInHierarchy());
}

void Component::Create() {
  if (_created) return;
  _created = true;
  OnCreate();
}

void Component::UpdateActivity(bool active) {
  const bool running = active && _enabled && _created;
  if (running != _running) {
    _running = running;
    if (running) {
      OnEnable();
      if (_running) Player::Current().Subscribe(*this);
    } else {
      Player::Current().Unsubscribe(*this);
      OnDisable();
    }
  }
  if (!active) StopAllRoutines();
}

void Component::Start() {
  if (_started) return;
  _started = true;
  OnStart();
}

bool Component::MayStartRoutine() {
  _hostsRoutines = _owner->ActiveInHierarchy();
  if (!_hostsRoutines) Console::Error("no routine can start on \"" + Name() + "\": the object is not active");
  return _hostsRoutines;
}

RoutineHandle Component::StartRoutine(Routine routine) {
  return MayStartRoutine() ? Player::Current().routines.Start(*this, std::move(routine)) : RoutineHandle();
}

RoutineHandle Component::StartRoutine(std::function<Routine()> routine) {
  if (!MayStartRoutine()) return {};
  // The coroutine's frame points at the callable's captures: they must not move any more.
  auto maker = std::make_shared<std::function<Routine()>>(std::move(routine));
  Routine made = (*maker)();
  return Player::Current().routines.Start(*this, std::move(made), std::move(maker));
}

void Component::StopRoutine(const RoutineHandle& routine) {
  if (routine.Host() == this) routine.Stop();
}

void Component::StopAllRoutines() {
  if (!_hostsRoutines) return;
  _hostsRoutines = false;
  Player::Current().routines.StopHostedBy(*this);
}

}  // namespace engine
