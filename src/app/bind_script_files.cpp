#include "app/bindings.h"
#include "app/lua_file_manager.h"
#include "core/script/script_paths.h"

namespace app {

void BindScriptFiles(lua::Registry& r) {
  r.cls<LuaFileManager>(core::paths::LuaFileManager)
      .prop<&LuaFileManager::Instance>("Instance")
      .fn<&LuaFileManager::AddLuaModuleAB>("AddLuaModuleAB")
      .fn<&LuaFileManager::IsHasTheLuaModuleAB>("IsHasTheLuaModuleAB");
}

}  // namespace app
