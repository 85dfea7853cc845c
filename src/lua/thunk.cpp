#include "lua/thunk.h"

namespace lua {

void PushFailure(lua_State* L, const std::exception& failure) {
  const std::string text = failure.what();
  // A script error on its way through native code names its place already.
  if (!dynamic_cast<const Error*>(&failure)) {
    if (!dynamic_cast<const Misuse*>(&failure)) Core::current->nativeError = text;
    luaL_where(L, 1);
    if (lua_objlen(L, -1) == 0) {  // called by way of an overload's choice
      lua_pop(L, 1);
      luaL_where(L, 2);
    }
  } else {
    lua_pushliteral(L, "");
  }
  lua_pushlstring(L, text.data(), text.size());
  lua_concat(L, 2);
}

void ThrowUnfit(lua_State* L) { throw Misuse("invalid arguments to method: " + Member::Of(L).Path()); }

void ThrowMissingObject(lua_State* L, int index) {
  const Box* box = Box::At(L, index);
  if (box && box->object.WasSet() && !box->object) throw Misuse(Member::Of(L).Path() + ": the object has been destroyed");
  ThrowUnfit(L);
}

namespace {
struct NativeCall {
  std::shared_ptr<const void> owner;
  int (*call)(lua_State*, const void*);
};

int CallNative(lua_State* L) {
  const auto& native = *static_cast<const NativeCall*>(lua_touserdata(L, lua_upvalueindex(1)));
  return Guard(L, [&] { return native.call(L, native.owner.get()); });
}
}  // namespace

void PushNative(lua_State* L, std::shared_ptr<const void> owner, int (*call)(lua_State*, const void*)) {
  new (lua_newuserdata(L, sizeof(NativeCall))) NativeCall{std::move(owner), call};
  lua_createtable(L, 0, 1);
  lua_pushcfunction(L, [](lua_State* state) {
    static_cast<NativeCall*>(lua_touserdata(state, 1))->~NativeCall();
    return 0;
  });
  lua_setfield(L, -2, "__gc");
  lua_setmetatable(L, -2);
  lua_pushcclosure(L, CallNative, 1);
}

}  // namespace lua
