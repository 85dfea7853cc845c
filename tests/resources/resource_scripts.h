// Scripts that may use everything of `resources/`, while this lives. It stands after the game that they run in.
#pragma once

#include "core/script/bindings.h"
#include "resources/bindings.h"
#include "support/scripted_game.h"

class ResourceScripts {
 public:
  ResourceScripts() {
    core::LuaScriptMgr::bindTypes = [](lua::Registry& registry) {
      core::BindCore(registry);
      resources::BindResources(registry);
    };
    core::LuaScriptMgr::Instance().Start();
  }
  ~ResourceScripts() {
    core::EventDispatcher::RemoveAllEventLuaListener();
    core::LuaScriptMgr::SafeDestroy();
    core::LuaScriptMgr::bindTypes = _before;
  }
  ResourceScripts(const ResourceScripts&) = delete;
  ResourceScripts& operator=(const ResourceScripts&) = delete;

  static void Run(std::string_view chunk) { ScriptedGame::Run(chunk); }
  static std::string Eval(const std::string& expressions) { return ScriptedGame::Eval(expressions); }

 private:
  const decltype(core::LuaScriptMgr::bindTypes) _before = core::LuaScriptMgr::bindTypes;
};
