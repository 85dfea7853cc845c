// A scripted game that sees everything of `net/`.
#pragma once

#include "core/script/bindings.h"
#include "net/bindings.h"
#include "support/scripted_game.h"

struct NetTypes {
  NetTypes() {
    core::LuaScriptMgr::bindTypes = [](lua::Registry& registry) {
      core::BindCore(registry);
      net::BindNet(registry);
    };
  }
  ~NetTypes() { core::LuaScriptMgr::bindTypes = before; }
  const decltype(core::LuaScriptMgr::bindTypes) before = core::LuaScriptMgr::bindTypes;
};

class NetGame : NetTypes, public ScriptedGame {};
