// The player beneath the system. It owns the scenes, the clock and the routines, and `Frame` is the only way time
// passes. One player exists at a time; `Player::Current()` reaches it.
//
// A frame: calls posted by other threads, asynchronous operations, starts, fixed steps with what follows each, frame
// steps, routines, tweens and animation, after-frame steps, end-of-frame destruction, layout, rendering, routines that
// wait for the end of the frame.
#pragma once

#include <filesystem>
#include <functional>
#include <memory>
#include <string_view>
#include <vector>

#include "engine/background.h"
#include "engine/callback.h"
#include "engine/clock.h"
#include "engine/parts.h"
#include "engine/scene/game_object.h"
#include "engine/scene/routine.h"
#include "engine/scene/scene.h"

namespace engine {

struct PlayerOptions {
  std::filesystem::path persistentPath = "persistent";  // writable, survives updates
  std::filesystem::path packagePath = "package";        // the installed application's own files, read-only
};

class Player {
 public:
  explicit Player(PlayerOptions options = {});
  ~Player();
  Player(const Player&) = delete;
  Player& operator=(const Player&) = delete;

  static Player& Current();
  static bool Exists();

  void Frame(float seconds);

  const PlayerOptions options;
  Clock clock;
  Scenes scenes;
  RoutineScheduler routines;
  // All else: `Part<Screen>()`, `Part<Input>()` ...
  Parts parts;

  // Extra work at fixed places of the frame, for the engine's own parts.
  CallbackList<void()> beginning, afterFixedStep, beforeLateFrame, layout, rendering;

  // From any thread: runs on the main thread at the start of the next frame, in order. The call may hold no Ref.
  // Without a player it is dropped; a thread that may outlive its player posts into the player's `mailbox`.
  static void Post(std::function<void()> call);
  const std::shared_ptr<Mailbox> mailbox = std::make_shared<Mailbox>();
  // Polls the operation each frame until it ends.
  void Run(AsyncOperationPtr operation);
  // Frees a dead object when the frame ends: it may still be on the call stack.
  void Bury(std::unique_ptr<Object> dead) { _graveyard.push_back(std::move(dead)); }

  // Active objects of all scenes; by name anywhere, or by slash path from a root.
  GameObject* Find(std::string_view nameOrPath) const;
  // False when no such object is there or none of its components understood.
  bool SendMessage(std::string_view object, std::string_view message, std::string_view text = {});

  void Focus(bool focus);
  void Pause(bool pause);
  void LowMemory();
  // Tells every component; the host's loop asks `HasQuit`.
  void Quit();
  bool HasQuit() const { return _hasQuit; }

  // Counted stand-in for a full collection of the runtime.
  int collections = 0;

 private:
  friend class GameObject;
  friend class Transform;
  friend class Component;
  friend class Scenes;

  // Components that stop stay in the step lists, without being called, until the frame ends: a pass may change them,
  // and stopping costs nothing.
  using Steps = std::vector<Component*>;
  static void Call(const Steps& components, void (Component::*step)());
  void Subscribe(Component& component);
  void Unsubscribe() { _someStopped = true; }
  void DropStopped();
  void StartPending();
  void DestroyPending();
  void ForEachComponent(const std::function<void(Component&)>& call);

  Steps _fixedSteps, _frameSteps, _animationSteps, _lateSteps;
  Steps _toStart;
  std::vector<AnyRef> _toDestroy;
  std::vector<std::unique_ptr<Object>> _graveyard;  // dead, but perhaps still on the call stack
  std::vector<AsyncOperationPtr> _operations;
  double _fixedTime = 0;
  bool _hasQuit = false, _someStopped = false;
};

}  // namespace engine
