// A scripted game that sees everything of `platform_sdk/`, on a phone whose application answers.
#pragma once

#include "core/script/bindings.h"
#include "engine/host/phone.h"
#include "platform_sdk/bindings.h"
#include "support/scripted_game.h"

struct PlatformSdkTypes {
  PlatformSdkTypes() {
    core::LuaScriptMgr::bindTypes = [](lua::Registry& registry) {
      core::BindCore(registry);
      platform_sdk::BindPlatformSdk(registry);
    };
  }
  ~PlatformSdkTypes() { core::LuaScriptMgr::bindTypes = before; }
  const decltype(core::LuaScriptMgr::bindTypes) before = core::LuaScriptMgr::bindTypes;
};

struct PhoneGame : private PlatformSdkTypes, public ScriptedGame {
  PhoneGame() { core::GameLogger::SetFilterState(false); }
  engine::Phone& phone = engine::Phone::Connect();
};
