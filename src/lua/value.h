// References to script values held by native code: any value, a function, a table. They keep the value alive, compare
// equal for the same value, may be dropped on any thread, and outlive the virtual machine: afterwards a call is a
// logged no-op.
#pragma once

#include <memory>
#include <stdexcept>
#include <string>

#include "lua/core.h"

namespace lua {

template <class T> struct Convert;

// A script error that reached native code. `what()` is the script's message.
class Error : public std::runtime_error {
 public:
  Error(const std::string& message, std::string traceback, std::string native)
      : std::runtime_error(message), traceback(std::move(traceback)), native(std::move(native)) {}
  std::string traceback;
  std::string native;  // the native failure that caused it, else empty
};

// From the error value at `index`, just caught.
Error TakeError(Core& core, lua_State* L, int index);

class Value {
 public:
  Value() = default;
  // Takes the value at `index`; nil gives an empty reference.
  Value(lua_State* L, int index);

  explicit operator bool() const { return _held && _held->core->main; }
  void Push(lua_State* L) const;  // nil when empty or closed
  int Type() const;               // LUA_T...

  // The same object, function or table, or equal plain values.
  friend bool operator==(const Value& a, const Value& b);

 protected:
  struct Held {
    std::shared_ptr<Core> core;
    int reference;
    ~Held() { core->Drop(reference); }
  };
  std::shared_ptr<const Held> _held;
};

// A protected call under construction: push the function, then arguments, then `Run`.
class ProtectedCall {
 public:
  explicit ProtectedCall(Core& core);
  ~ProtectedCall();
  ProtectedCall(const ProtectedCall&) = delete;
  // Throws Error. The results stand at `First()` and above until this object goes.
  void Run(int arguments, int results = LUA_MULTRET);
  int First() const { return _base + 2; }
  lua_State* const L;

 private:
  Core& _core;
  int _base;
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
};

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
};

}  // namespace lua

#include "lua/convert.h"
