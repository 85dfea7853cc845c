#include "core/script/lua_script_mgr.h"

namespace core {

void BindScriptHost(lua::Registry& r) {
  r.cls<LuaScriptMgr>("LuaScriptMgr")
      .prop<[] { return LuaScriptMgr::Instance().shared_from_this(); }>("Instance")
      .prop<&LuaScriptMgr::DebugLuaType, &LuaScriptMgr::SetDebugLuaType>("DebugLuaType")
      .fn<&LuaScriptMgr::Start>("Start", nullptr)
      .fn<&LuaScriptMgr::Close>("Close")
      .fn<&LuaScriptMgr::DoString<>>("DoString")
      .fn<&LuaScriptMgr::LuaGC>("LuaGC")
      .fn<&LuaScriptMgr::LuaGCCount>("LuaGCCount")
      .fn<&LuaScriptMgr::OpenLuaSocket>("OpenLuaSocket");
}

}  // namespace core
