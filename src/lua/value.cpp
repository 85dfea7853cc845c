#include "lua/value.h"

#include "engine/console.h"
#include "lua/any.h"

namespace lua {

Error TakeError(Core& core, lua_State* L, int index) {
  const char* text = lua_tostring(L, index);
  const std::string message = text ? text : std::string("(error of type ") + luaL_typename(L, index) + ")";
  std::string native = std::exchange(core.nativeError, {});
  if (message.find(native) == message.npos) native.clear();
  return Error(message, std::exchange(core.stack, {}), std::move(native));
}

Value::Value(lua_State* L, int index) {
  if (lua_isnoneornil(L, index)) return;
  lua_pushvalue(L, index);
  _held = std::make_shared<const Held>(Core::current, luaL_ref(L, LUA_REGISTRYINDEX));
}

void Value::Push(lua_State* L) const {
  if (*this) lua_rawgeti(L, LUA_REGISTRYINDEX, _held->reference);
  else lua_pushnil(L);
}

int Value::Type() const {
  if (!*this) return LUA_TNIL;
  lua_State* L = _held->core->running;
  lua_checkstack(L, 2);
  Push(L);
  const int type = lua_type(L, -1);
  lua_pop(L, 1);
  return type;
}

bool operator==(const Value& a, const Value& b) {
  if (a._held == b._held) return true;
  if (!a || !b) return !a && !b;
  lua_State* L = a._held->core->running;
  lua_checkstack(L, 2);
  a.Push(L);
  b.Push(L);
  const bool equal = lua_rawequal(L, -1, -2) != 0;
  lua_pop(L, 2);
  return equal;
}

bool Function::MayCall() const {
  if (*this) return true;
  if (_held) engine::Console::Warning("a script function was called after the scripts had ended");
  return false;
}

ProtectedCall::ProtectedCall(Core& core) : L(core.running), _core(core), _base(lua_gettop(core.running)) {
  luaL_checkstack(L, 24, "native call");  // may fail, before anything is counted
  ++core.depth;
  lua_rawgeti(L, LUA_REGISTRYINDEX, core.traceback);
}

ProtectedCall::~ProtectedCall() {
  lua_settop(L, _base);
  if (--_core.depth == 0 && _core.closing) _core.Close();
}

void ProtectedCall::Run(int arguments, int results) {
  if (lua_pcall(L, arguments, results, _base + 1) == 0) return;
  throw TakeError(_core, L, -1);
}

int Table::Length() const {
  if (!*this) return 0;
  lua_State* L = _held->core->running;
  lua_checkstack(L, 2);
  Push(L);
  const int length = int(lua_objlen(L, -1));
  lua_pop(L, 1);
  return length;
}

void Any::Push(lua_State* L) const {
  struct Pusher {
    lua_State* L;
    void operator()(std::monostate) const { lua_pushnil(L); }
    void operator()(bool value) const { lua_pushboolean(L, value); }
    void operator()(double value) const { lua_pushnumber(L, value); }
    void operator()(const std::string& value) const { lua_pushlstring(L, value.data(), value.size()); }
    void operator()(const Value& value) const { value.Push(L); }
    void operator()(const std::shared_ptr<const Native>& value) const { value->Push(L); }
  };
  std::visit(Pusher{L}, _value);
}

Any Any::Read(lua_State* L, int index) {
  switch (lua_type(L, index)) {
    case LUA_TNONE:
    case LUA_TNIL: return {};
    case LUA_TBOOLEAN: return lua_toboolean(L, index) != 0;
    case LUA_TNUMBER: return lua_tonumber(L, index);
    case LUA_TSTRING: return Convert<std::string>::Read(L, index);
    default: return Value(L, index);
  }
}

std::string Any::Text() const {
  if (const auto* text = If<std::string>()) return *text;
  if (const auto* flag = If<bool>()) return *flag ? "true" : "false";
  if (const auto* number = If<double>()) {
    char digits[32];
    std::snprintf(digits, sizeof digits, LUA_NUMBER_FMT, *number);
    return digits;
  }
  const std::shared_ptr<Core> core = Core::current;
  if (!core || !core->main) return "nil";
  lua_State* L = core->running;
  lua_checkstack(L, 8);
  Push(L);
  std::string text;
  if (luaL_callmeta(L, -1, "__tostring")) {
    text = Convert<std::string>::Read(L, lua_gettop(L));
    lua_pop(L, 1);
  } else {
    switch (lua_type(L, -1)) {
      case LUA_TNIL: text = "nil"; break;
      case LUA_TBOOLEAN: text = lua_toboolean(L, -1) ? "true" : "false"; break;
      case LUA_TNUMBER: text = Convert<std::string>::Read(L, lua_gettop(L)); break;
      default: {
        char address[32];
        std::snprintf(address, sizeof address, ": %p", lua_topointer(L, -1));
        text = luaL_typename(L, -1) + std::string(address);
      }
    }
  }
  lua_pop(L, 1);
  return text;
}

}  // namespace lua
