// What the virtual machine and every reference into it share. References outlive the machine: after its close they
// find `main` empty and do nothing. Inner part of the binding; subsystems include "lua/registry.h" or "lua/value.h".
#pragma once

#include <lua.hpp>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <stdexcept>
#include <string>
#include <vector>

namespace lua {

class Error;

struct Core {
  lua_State* main = nullptr;     // empty once closed
  lua_State* running = nullptr;  // the coroutine inside whose native call we are, else `main`
  int depth = 0;                 // calls from native code under way
  int nested = 0;                // calls into native code under way
  bool closing = false;
  int traceback = LUA_NOREF;     // the error handler of protected calls
  int objects = LUA_NOREF;       // weak: object address -> the one userdata that stands for it
  std::string stack;             // of the last script error
  std::string nativeError;       // text of the native failure behind the last script error, if any

  // Live as long as scripts can reach them, which may be longer than the State that set them.
  std::function<std::optional<std::string>(const std::string& name)> loader;
  std::function<void(const Error&)> failed;
  std::shared_ptr<const void> registry;

  // At once, or when the outermost native call into the scripts has returned.
  void Close();

  // References may be dropped on any thread and inside any call: the machine forgets them later, in `Sweep`.
  std::mutex droppedLock;
  std::vector<int> dropped;
  void Drop(int reference);
  void Sweep();

  // One machine at a time, like the player's.
  static std::shared_ptr<Core> current;
};

// Marks the coroutine that called into native code, so that calls back go through it. Throws when scripts and native
// code have called each other so often that the thread's stack is in danger: the machine itself doesn't watch that.
class Running {
 public:
  explicit Running(lua_State* L) : _core(*Core::current), _before(_core.running) {
    if (_core.nested == MaxNested) throw std::runtime_error("stack overflow: scripts and native code call each other too deeply");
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
