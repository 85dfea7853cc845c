#include "app/bindings.h"
#include "app/lua_file_manager.h"

namespace app {

void BindScriptFiles(lua::Registry& r) {
  r.cls<LuaFileManager>("GameEngine.Utils.LuaFileManager")
      .prop<&LuaFileManager::Instance>("Instance")
      .members<&LuaFileManager::AddLuaModuleAB, &LuaFileManager::IsHasTheLuaModuleAB>();
}

}  // namespace app
