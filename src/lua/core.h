// What the virtual machine and every reference into it share. References outlive the machine: after its close they
// find `main` empty and do nothing. Inner part of the binding; subsystems include "lua/registry.h" or "lua/value.h".
#pragma once

#include <lua.hpp>
#include <atomic>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <stdexcept>
#include <string>
#include <thread>
#include <vector>

namespace lua {

class Error;
struct Core;

// A script value that native code holds: a place in the machine's registry, kept for the next value once let go.
struct Held {
  Held(Core* c, int p) : core(c), place(p) {}
  Core* const core;
  const int place;
  std::atomic<int> owners = 0;
  Held* nextFree = nullptr;
};

struct Core : std::enable_shared_from_this<Core> {
  lua_State* main = nullptr;     // empty once closed
  lua_State* running = nullptr;  // the coroutine inside whose native call we are, else `main`
  int depth = 0;                 // calls from native code under way
  int nested = 0;                // calls into native code under way
  bool closing = false;          // as soon as nothing runs any more
  int traceback = LUA_NOREF;     // the error handler of protected calls
  std::string stack;             // of the last script error
  std::string nativeError;       // text of the native failure behind the last script error, if any

  // Live as long as scripts can reach them, which may be longer than the State that set them.
  std::function<std::optional<std::string>(const std::string& name)> loader;
  std::function<void(const Error&)> failed;
  std::shared_ptr<const void> registry;

  void Open(lua_State* machine);
  // At once, or when the outermost native call into the scripts has returned.
  void Close();

  // Holds the value at `index`, for one owner. Main thread only.
  Held* Hold(lua_State* L, int index);
  // The last owner has let go, on any thread and inside any call. What other threads drop is forgotten in `Sweep`.
  void Drop(Held* held);
  void Sweep();

  // One machine at a time, like the player's.
  static std::shared_ptr<Core> current;

 private:
  void Forget(Held* held);

  bool _ended = false;
  std::thread::id _thread;
  // A coroutine that never runs: its stack can be used at any moment, also while a finaliser runs.
  lua_State* _aside = nullptr;
  std::deque<Held> _places;
  Held* _free = nullptr;
  size_t _used = 0;              // places that aren't free; once closed, those that still have owners
  std::mutex _lock;
  std::vector<Held*> _dropped;   // by other threads
  std::shared_ptr<Core> _self;   // while there are such owners, or may be
};

// Marks the coroutine that called into native code, so that calls back go through it. Throws when scripts and native
// code have called each other so often that the thread's stack is in danger: the machine itself doesn't watch that.
class Running {
 public:
  explicit Running(lua_State* L) : _core(*Core::current), _before(_core.running) {
    if (_core.nested == MaxNested)
      throw std::runtime_error("stack overflow: scripts and native code call each other too deeply");
    ++_core.nested;
    _core.running = L;
  }
  ~Running() {
    --_core.nested;
    _core.running = _before;
  }
  Running(const Running&) = delete;

 private:
  static constexpr int MaxNested = 200;
  Core& _core;
  lua_State* _before;
};

}  // namespace lua
