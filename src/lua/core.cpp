#include "lua/core.h"

#include <utility>

#include "lua/type_info.h"

namespace lua {

std::shared_ptr<Core> Core::current;

void Core::Open(lua_State* machine) {
  main = running = machine;
  _thread = std::this_thread::get_id();
  _self = current = shared_from_this();
  _aside = lua_newthread(main);
  luaL_ref(main, LUA_REGISTRYINDEX);
}

Held* Core::Hold(lua_State* L, int index) {
  lua_pushvalue(L, index);
  Held* held = _free;
  if (held) {
    _free = held->nextFree;
    lua_rawseti(L, LUA_REGISTRYINDEX, held->place);
  } else {
    held = &_places.emplace_back(this, luaL_ref(L, LUA_REGISTRYINDEX));
  }
  ++_used;
  held->owners.store(1, std::memory_order_relaxed);
  return held;
}

void Core::Forget(Held* held) {
  // Not nil: the place stays ours.
  lua_pushboolean(_aside, 0);
  lua_rawseti(_aside, LUA_REGISTRYINDEX, held->place);
  held->nextFree = std::exchange(_free, held);
  --_used;
}

void Core::Drop(Held* held) {
  if (std::this_thread::get_id() == _thread && main) return Forget(held);
  std::shared_ptr<Core> last;  // goes after the lock
  const std::lock_guard lock(_lock);
  if (main) _dropped.push_back(held);
  else if (--_used == 0) last = std::move(_self);
}

void Core::Sweep() {
  std::vector<Held*> dropped;
  {
    const std::lock_guard lock(_lock);
    dropped.swap(_dropped);
  }
  if (!main) return;
  for (Held* held : dropped) Forget(held);
}

void Core::Close() {
  closing = true;
  if (depth > 0 || _ended || !main) return;
  _ended = true;
  lua_close(main);  // runs the finalisers, which may still call scripts and drop values
  std::shared_ptr<Core> last;
  const std::lock_guard lock(_lock);
  main = running = nullptr;
  _used -= _dropped.size();
  if (_used == 0) last = std::move(_self);
  ForgetMetatables();
}

}  // namespace lua
