// The player beneath the system. It owns the scenes, the clock and the routines, and `Frame` is the only way time
// passes. One player exists at a time; `Player::Current()` reaches it.
//
// A frame: calls posted by other threads, asynchronous operations, starts, fixed steps, frame steps, routines,
// tweens and animation, after-frame steps, end-of-frame destruction, rendering, routines that wait for the end of the frame.
#pragma once

#include <filesystem>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "engine/animation/tween.h"
#include "engine/asset.h"
#include "engine/clock.h"
#include "engine/device.h"
#include "engine/game_object.h"
#include "engine/input.h"
#include "engine/layers.h"
#include "engine/parts.h"
#include "engine/preferences.h"
#include "engine/profiler.h"
#include "engine/routine.h"
#include "engine/scene.h"
#include "engine/screen.h"
#include "engine/ui/gui.h"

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

  Clock clock;
  Scenes scenes;
  RoutineScheduler routines;
  Tweens tweens;
  Preferences preferences;
  Assets assets;
  Gui gui;
  Screen screen;
  QualitySettings quality;
  Input input;
  Device device;
  Layers layers;
  Profiler profiler;
  Parts parts;
  const PlayerOptions options;

  // Extra work at fixed places of the frame, for the engine's own parts.
  CallbackList<void()> animation, rendering;

  // From any thread: runs on the main thread at the start of the next frame, in order.
  void Post(std::function<void()> call);
  // Polls the operation each frame until it ends.
  void Run(AsyncOperationPtr operation);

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

  Steps _fixedSteps, _frameSteps, _lateSteps;
  Steps _toStart;
  std::vector<AnyRef> _toDestroy;
  std::vector<std::unique_ptr<Object>> _graveyard;  // dead, but perhaps still on the call stack
  std::vector<AsyncOperationPtr> _operations;
  double _fixedTime = 0;
  bool _hasQuit = false, _someStopped = false;

  std::mutex _postLock;
  std::vector<std::function<void()>> _posted;
};

}  // namespace engine
