#include "lua/core.h"

#include "lua/type_info.h"

namespace lua {

std::shared_ptr<Core> Core::current;

void Core::Drop(int reference) {
  std::lock_guard lock(droppedLock);
  if (main) dropped.push_back(reference);
}

void Core::Sweep() {
  std::vector<int> references;
  {
    std::lock_guard lock(droppedLock);
    references.swap(dropped);
  }
  if (!main) return;
  lua_checkstack(running, 4);
  for (const int reference : references) luaL_unref(running, LUA_REGISTRYINDEX, reference);
}

void Core::Close() {
  closing = true;
  if (depth > 0 || !main) return;
  lua_State* closed = main;
  lua_close(closed);  // runs the finalisers, which may still drop references
  std::lock_guard lock(droppedLock);
  main = running = nullptr;
  dropped.clear();
  ForgetMetatables();
}

}  // namespace lua
