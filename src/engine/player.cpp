#include "engine/player.h"

#include <algorithm>
#include <atomic>
#include <cassert>
#include <chrono>
#include <ctime>

#include "engine/console.h"

namespace engine {

static std::atomic<Player*> current = nullptr;  // worker threads ask for paths and times

Player::Player(PlayerOptions given) : preferences(given.persistentPath / "preferences.json"), options(std::move(given)) {
  assert(!current && "one player at a time");
  current = this;
  Console::ClaimMainThread();
  using namespace std::chrono;
  clock.SetUtcMicroseconds(duration_cast<microseconds>(system_clock::now().time_since_epoch()).count());
  const std::time_t now = std::time(nullptr);
  std::tm local{};
  localtime_r(&now, &local);
  clock.utcOffsetMinutes = int(local.tm_gmtoff / 60);
}

Player::~Player() {
  scenes.EndAll();
  routines.StopAll();
  parts.Clear();
  scenes.Clear();
  _graveyard.clear();
  assets.Clear();
  current = nullptr;
}

Player& Player::Current() {
  assert(current);
  return *current;
}
Parts& CurrentParts() { return Player::Current().parts; }
bool Player::Exists() { return current != nullptr; }

void Player::Subscribe(Component& component) {
  if (!component._started) _toStart.push_back(&component);
  if (std::exchange(component._subscribed, true)) return;
  const unsigned hooks = component.Type().hooks;
  if (hooks & HookFixedStep) _fixedSteps.push_back(&component);
  if (hooks & HookFrame) _frameSteps.push_back(&component);
  if (hooks & HookLateFrame) _lateSteps.push_back(&component);
}

void Player::DropStopped() {
  if (!std::exchange(_someStopped, false)) return;
  for (Steps* steps : {&_toStart, &_fixedSteps, &_frameSteps, &_lateSteps})
    std::erase_if(*steps, [](Component* component) {
      component->_subscribed = component->_running;
      return !component->_running;
    });
}

void Player::Call(const Steps& components, void (Component::*step)()) {
  for (size_t i = 0, count = components.size(); i < count; ++i)
    if (Component& component = *components[i]; component._running && component._started) component.Call(step);
}

void Player::StartPending() {
  for (size_t i = 0; i < _toStart.size(); ++i) _toStart[i]->Start();
  _toStart.clear();
}

void Player::Frame(float seconds) {
  clock.Advance(seconds);

  std::vector<std::function<void()>> posted;
  {
    std::lock_guard lock(_postLock);
    posted.swap(_posted);
  }
  for (const auto& call : posted) Console::Guard(call);

  for (size_t i = 0, count = _operations.size(); i < count; ++i)
    Console::Guard([operation = _operations[i]] { operation->Step(); });
  std::erase_if(_operations, [](const auto& operation) { return operation->IsDone(); });

  StartPending();
  while (clock.fixedDeltaTime > 0 && _fixedTime + clock.fixedDeltaTime <= clock.Time()) {
    _fixedTime += clock.fixedDeltaTime;
    Call(_fixedSteps, &Component::OnFixedStep);
  }
  StartPending();
  Call(_frameSteps, &Component::OnFrame);
  routines.RunFrame();
  tweens.Advance(clock.Time());
  Console::Guard(animation);
  Call(_lateSteps, &Component::OnLateFrame);
  DestroyPending();
  gui.BeginFrame();
  Console::Guard(rendering);
  profiler.EndFrame();
  routines.RunEndOfFrame();
  DestroyPending();
  input.EndFrame();
  DropStopped();
  const auto dead = std::exchange(_graveyard, {});
}

void Player::DestroyPending() {
  for (size_t i = 0; i < _toDestroy.size(); ++i) GameObject::DestroyNow(_toDestroy[i].Target());
  _toDestroy.clear();
}

void Player::Post(std::function<void()> call) {
  std::lock_guard lock(_postLock);
  _posted.push_back(std::move(call));
}

void Player::Run(AsyncOperationPtr operation) { _operations.push_back(std::move(operation)); }

GameObject* Player::Find(std::string_view path) const {
  const size_t slash = path.find('/');
  for (const auto& scene : scenes.All())
    for (const auto& root : scene->Roots()) {
      GameObject* found = nullptr;
      if (slash == path.npos)
        root->Visit([&](const GameObject& object) {
          if (!found && object.Name() == path) found = const_cast<GameObject*>(&object);
        }, false);
      else if (root->ActiveInHierarchy() && root->Name() == path.substr(0, slash))
        if (Transform* below = root->GetTransform().Find(path.substr(slash + 1), false)) found = &below->Owner();
      if (found) return found;
    }
  return nullptr;
}

bool Player::SendMessage(std::string_view object, std::string_view message, std::string_view text) {
  GameObject* receiver = Find(object);
  return receiver && receiver->SendMessage(message, text);
}

void Player::ForEachComponent(const std::function<void(Component&)>& call) {
  std::vector<Ref<Component>> components;
  for (const auto& scene : scenes.All())
    for (const auto& root : scene->Roots())
      root->Visit([&](const GameObject& object) {
        for (const auto& component : object.Components())
          if (component->_created) components.push_back(component.get());
      }, false);
  for (const auto& component : components)
    if (component) Console::Guard([&] { call(*component); });
}

void Player::Focus(bool focus) { ForEachComponent([=](Component& c) { c.OnFocus(focus); }); }
void Player::Pause(bool pause) { ForEachComponent([=](Component& c) { c.OnPause(pause); }); }
void Player::LowMemory() { ForEachComponent([](Component& c) { c.OnLowMemory(); }); }
void Player::Quit() {
  if (_hasQuit) return;
  _hasQuit = true;
  ForEachComponent([](Component& c) { c.OnQuit(); });
}

}  // namespace engine
