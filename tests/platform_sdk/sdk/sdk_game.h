// A scripted game on a phone whose SDK a test programs. `Sent` tells what has reached the SDK.
#pragma once

#include "core/script/bindings.h"
#include "engine/host/phone.h"
#include "platform_sdk/sdk/bindings.h"
#include "platform_sdk/sdk/qvsdk.h"
#include "platform_sdk/sdk/qvsdk_call_back_handler.h"
#include "support/scripted_game.h"

struct SdkScripts {
  SdkScripts() { core::LuaScriptMgr::bindTypes = &platform_sdk::BindSdk; }
  ~SdkScripts() { core::LuaScriptMgr::bindTypes = &core::BindCore; }
};

struct SdkGame : SdkScripts, ScriptedGame {
  SdkGame() { platform_sdk::QVSDKCallBackHandler::Instance().Init(); }

  engine::Phone& phone = engine::Phone::Connect(player);

  // "api{json} ..." of all calls since the last time; callback ids are left out.
  std::string Sent() {
    std::string all;
    for (const auto& call : phone.calls) {
      if (!call.method.ends_with(".invoke")) continue;
      std::string json = call.arguments.at(1);
      if (const size_t id = json.find("\"_id_\""); id != json.npos) {
        const size_t end = json.find('"', id + 8) + 1;
        json.replace(id, end - id, "id");
      }
      all += (all.empty() ? "" : " ") + call.arguments.at(0) + json;
    }
    phone.calls.clear();
    return all;
  }
};
