// The game's door to the phone's SDK. A call whose answer comes later goes through `QVSDK`, which sees to it that
// somebody receives the answers; others may go through `QVSDKApi`. Main thread only.
//
//   QVParam param;
//   param.put("uid", "7");
//   QVSDK::invoke("getBindInfo", &param, [](int32_t code, Text msg, Text data) { ... });
#pragma once

#include "engine/parts.h"
#include "engine/scene/component.h"
#include "platform_sdk/sdk/qv_invoker.h"

namespace platform_sdk {

// One `QVInvoker` for each kind of client, made at first use.
template <std::derived_from<QVClient> Client>
class QVSDKApi {
 public:
  static constexpr const char* VERSION_CORE = "3.1.3.4";

  static bool isSupport(const Text& apiName) { return Invoker().isSupport(apiName); }
  static Text invoke(const Text& apiName, QVParam* param = nullptr, QVBack callback = {}) {
    return Invoker().invoke(apiName, param, std::move(callback));
  }
  static bool setCallbackDefault(const Text& callbackFuncName, const Text& callbackObjectName) {
    return Invoker().setCallbackDefault(callbackFuncName, callbackObjectName);
  }
  static void onCallbackDefault(const Text& answer) { Invoker().onCallbackDefault(answer); }

  static QVInvoker& Invoker() {
    struct Calls { QVInvoker invoker{std::make_unique<Client>()}; };
    return engine::Part<Calls>().invoker;
  }
};

class QVSDK {
 public:
  static constexpr const char* VERSION_QVSDK = "3.2.0.0";
  static Text invoke(const Text& apiName, QVParam* param, QVBack callback);

  // Receives the answers, on a scene object that outlives all scenes.
  class QVCallbackHolder final : public engine::Component {
   public:
    bool OnMessage(std::string_view name, std::string_view answer) override;
  };
};

}  // namespace platform_sdk
