#include "engine/routine.h"

#include "engine/component.h"
#include "engine/console.h"
#include "engine/player.h"

namespace engine {

bool RoutineHandle::IsDone() const { return !_state || _state->done; }
void RoutineHandle::Stop() const { if (_state) RoutineScheduler::Stop(_state); }
Ref<Component> RoutineHandle::Host() const { return _state ? _state->host : nullptr; }

void Routine::promise_type::unhandled_exception() {
  try {
    throw;
  } catch (const std::exception& error) {
    Console::Exception(error.what());
  } catch (...) {
    Console::Exception("a routine ended with an unknown error");
  }
}

Routine::promise_type::Awaiter Routine::promise_type::Wait(RoutineWait wait) {
  const Clock& clock = Player::Current().clock;
  wait.sinceFrame = clock.FrameCount();
  if (const auto* seconds = std::get_if<Seconds>(&wait.what)) wait.until = clock.Time() + seconds->time;
  if (const auto* seconds = std::get_if<RealSeconds>(&wait.what)) wait.until = clock.RealTime() + seconds->time;
  state->wait = std::move(wait);
  return {false};
}

Routine::promise_type::Awaiter Routine::promise_type::await_transform(RoutineHandle other) {
  if (other.IsDone()) return {true};
  other._state->waiting.push_back(state->weak_from_this());
  return Wait({std::move(other)});
}

Routine::promise_type::Awaiter Routine::promise_type::await_transform(AsyncOperationPtr operation) {
  if (!operation || operation->IsDone()) return {true};
  return Wait({std::move(operation)});
}

Routine::promise_type::Awaiter Routine::promise_type::await_transform(Routine inner) {
  Ref<Component> host = state->host;
  if (!host) return {false};  // ended with its host: this was its last step
  state->part = Player::Current().routines.Start(*host, std::move(inner));
  return await_transform(state->part);
}

static bool IsOver(const RoutineWait& wait, const Clock& clock) {
  struct Over {
    const RoutineWait& wait;
    const Clock& clock;
    bool operator()(NextFrame) const { return true; }
    bool operator()(EndOfFrame) const { return true; }
    bool operator()(Seconds) const { return clock.Time() >= wait.until; }
    bool operator()(RealSeconds) const { return clock.RealTime() >= wait.until; }
    bool operator()(const Until& until) const { return until.condition(); }
    bool operator()(const RoutineHandle& other) const { return other.IsDone(); }
    bool operator()(const AsyncOperationPtr& operation) const { return operation->IsDone(); }
  };
  return std::visit(Over{wait, clock}, wait.what);
}

RoutineHandle RoutineScheduler::Start(Component& host, Routine routine,
                                      std::shared_ptr<std::function<Routine()>> maker) {
  auto state = std::make_shared<RoutineState>();
  state->frame = routine.Take();
  state->frame.promise().state = state.get();
  state->maker = std::move(maker);
  state->host = &host;
  Resume(state);
  if (!state->done) _routines.push_back(state);
  return RoutineHandle(std::move(state));
}

void RoutineScheduler::Resume(const std::shared_ptr<RoutineState>& state) {
  state->running = true;
  state->frame.resume();
  state->running = false;
  if (state->stopped || state->frame.done()) Finish(state);
}

// Frees the frame, then lets those who waited for it go on at once.
void RoutineScheduler::Finish(const std::shared_ptr<RoutineState>& state) {
  if (state->done) return;
  state->done = true;
  std::exchange(state->frame, {}).destroy();
  state->maker.reset();
  state->wait = {};
  Stop(std::exchange(state->part, {})._state);
  for (const auto& weak : std::exchange(state->waiting, {})) {
    const auto waiter = weak.lock();
    if (waiter && !waiter->done && !waiter->running) Resume(waiter);
  }
}

void RoutineScheduler::Stop(const std::shared_ptr<RoutineState>& state) {
  if (!state || state->done) return;
  state->stopped = true;
  if (!state->running) Finish(state);
}

void RoutineScheduler::StopHostedBy(const Component& host) {
  for (size_t i = 0; i < _routines.size(); ++i) {
    const auto state = _routines[i];
    if (state->host == &host) Stop(state);
  }
}

void RoutineScheduler::StopAll() {
  for (size_t i = 0; i < _routines.size(); ++i) Stop(std::shared_ptr(_routines[i]));
  _routines.clear();
}

void RoutineScheduler::Run(bool endOfFrame) {
  const Clock& clock = Player::Current().clock;
  const size_t count = _routines.size();
  for (size_t i = 0; i < count; ++i) {
    const auto state = _routines[i];
    if (state->done || state->running) continue;
    const bool waitsForEnd = std::holds_alternative<EndOfFrame>(state->wait.what);
    if (waitsForEnd != endOfFrame) continue;
    if (!waitsForEnd && state->wait.sinceFrame == clock.FrameCount()) continue;
    if (IsOver(state->wait, clock)) Resume(state);
  }
  std::erase_if(_routines, [](const auto& state) { return state->done; });
}

}  // namespace engine
