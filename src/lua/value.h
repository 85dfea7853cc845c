// References to script values held by native code: any value, a function, a table. They keep the value alive, compare
// equal for the same value, may be dropped on any thread, and outlive the virtual machine: afterwards a call is a
// logged no-op.
#pragma once

#include <memory>
#include <stdexcept>
#include <string>
#include <utility>

#include "lua/core.h"

namespace lua {

template <class T> struct Convert;

// A script error that reached native code. `what()` is the script's message. Whoever catches it logs it and goes on;
// that the run has had an error is known all the same: see `State::OnFailure`.
class Error : public std::runtime_error {
 public:
  Error(const std::string& message, std::string traceback, std::string native);
  std::string traceback;
  std::string native;  // the native failure that caused it, else empty

  // It goes on into the script that called, which may catch it.
  void PassOn() const;

 private:
  struct Fate;
  std::shared_ptr<Fate> _fate;  // shared by all copies
};

// Why a call from a script can't be served, in words for the script.
class Misuse : public std::runtime_error {
 public:
  using std::runtime_error::runtime_error;
};

// Where the running script is: a line a call, the innermost first. Empty when none is running, and on other threads.
std::string ScriptStack();

// Where no script is running, `ScriptStack` answers this as long as it lives: for what a script has asked for earlier.
class AskedBy {
 public:
  explicit AskedBy(std::string stack);
  ~AskedBy();
  AskedBy(const AskedBy&) = delete;

 private:
  std::string _before;
};

// From the error value at `index`, just caught.
Error TakeError(Core& core, lua_State* L, int index);

class Value {
 public:
  Value() = default;
  // Takes the value at `index`; nil gives an empty reference.
  Value(lua_State* L, int index) : _held(lua_isnoneornil(L, index) ? nullptr : Core::current->Hold(L, index)) {}
  Value(const Value& other) : _held(other._held) { if (_held) _held->owners.fetch_add(1, std::memory_order_relaxed); }
  Value(Value&& other) noexcept : _held(std::exchange(other._held, nullptr)) {}
  Value& operator=(Value other) noexcept { std::swap(_held, other._held); return *this; }
  ~Value() {
    // Nobody can join a single owner meanwhile.
    const auto isLast = [](auto& owners) {
      return owners.load(std::memory_order_acquire) == 1 || owners.fetch_sub(1, std::memory_order_acq_rel) == 1;
    };
    if (_held && isLast(_held->owners)) _held->core->Drop(_held);
  }

  explicit operator bool() const { return _held && _held->core->main; }
  // Nil when empty or closed.
  void Push(lua_State* L) const {
    if (*this) lua_rawgeti(L, LUA_REGISTRYINDEX, _held->place);
    else lua_pushnil(L);
  }
  int Type() const;  // LUA_T...

  // The same object, function or table, or equal plain values.
  friend bool operator==(const Value& a, const Value& b);

 protected:
  Held* _held = nullptr;
};

// Room on the running coroutine's stack; what is put there goes with this object. The machine doesn't close meanwhile.
class Scratch {
 public:
  explicit Scratch(Core& core) : L(core.running), _core(core), _top(lua_gettop(L)) {
    if (!lua_checkstack(L, 24)) luaL_error(L, "stack overflow");  // before anything is counted
    ++core.depth;
  }
  ~Scratch() {
    lua_settop(L, _top);
    if (--_core.depth == 0 && _core.closing) _core.Close();
  }
  Scratch(const Scratch&) = delete;
  // The place-th value put here as a T; false when it is none.
  template <class T> bool Read(int place, T& into, bool exact = false) const;
  lua_State* const L;

 protected:
  Core& _core;
  const int _top;
};

// A protected call under construction: push the function, then arguments, then `Run`.
class ProtectedCall : public Scratch {
 public:
  explicit ProtectedCall(Core& core) : Scratch(core) { lua_rawgeti(L, LUA_REGISTRYINDEX, core.traceback); }
  // Throws Error. The results stand at `First()` and above until this object goes.
  void Run(int arguments, int results = LUA_MULTRET);
  int First() const { return _top + 2; }
};

class Function : public Value {
 public:
  using Value::Value;
  explicit Function(Value value) : Value(std::move(value)) {}

  // Throws Error when the script fails or answers something that is no R.
  template <class R = void, class... A>
  R Call(const A&... arguments) const;

 private:
  bool MayCall() const;  // logs when the machine has closed
  [[noreturn]] void ThrowUnfitAnswer(const char* detail = nullptr) const;
};

// Field access never runs metamethods, so it can't fail but for lack of memory.
class Table : public Value {
 public:
  using Value::Value;
  explicit Table(Value value) : Value(std::move(value)) {}

  template <class T> void Set(const char* key, const T& value) const;
  template <class T> void Set(int index, const T& value) const;
  // The fallback where the field is missing or no T.
  template <class T> T Get(const char* key, T fallback = {}) const;
  template <class T> T Get(int index, T fallback = {}) const;
  int Length() const;

 private:
  // Leave the field's value on top.
  void PushField(lua_State* L, const char* key) const;
  void PushField(lua_State* L, int index) const;
};

}  // namespace lua

#include "lua/convert.h"
