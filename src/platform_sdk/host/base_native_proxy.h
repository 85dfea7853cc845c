// The game's end of the road to the application around it: calls go out by name, and the application's messages arrive
// at the scene object that holds this component. The boot makes the first; the game goes on with a `NativeProxy`.
//
//   BaseNativeProxy::Init(object);
//   const std::string carrier = BaseNativeProxy::CommonCallNative("UtilsManager.getMobileInfo", "");
//
// Without an application every call returns an empty value, and no message ever comes.
#pragma once

#include <cstdint>
#include <map>
#include <string>

#include "engine/callback.h"
#include "engine/host/host.h"
#include "engine/scene/component.h"

namespace platform_sdk {

class BaseNativeProxy : public engine::Component {
 public:
  using ShowConfirmCallback = engine::Callback<void()>;

  static BaseNativeProxy& Init(engine::GameObject& object);
  static BaseNativeProxy* Instance();

  // A method of the activity. What it raises reaches the caller.
  static void CsCallNative(const std::string& name, const engine::HostArguments& args = {});
  // With the answer; an empty one when it is missing or of another kind.
  template <class T>
  static T CsCallNative(const std::string& name, const engine::HostArguments& args = {}) {
    const engine::HostValue answer = Ask(name, args);
    const T* value = std::get_if<T>(&answer);
    return value ? *value : T();
  }
  // A method of one of its managers, "SdkManager.getIsDowningApk"; the arguments are a JSON array of texts, or nothing.
  static std::string CommonCallNative(const std::string& name, const std::string& argsJson);
  static std::string ListToJson(const engine::HostArguments& args);

  // The application's own dialog. One of the callbacks runs when the user has chosen.
  static void ShowConfirm(const std::string& title, const std::string& message, const std::string& okLabel,
                          const std::string& cancelLabel, ShowConfirmCallback onOk, ShowConfirmCallback onCancel);
  static void Exit();
  static void CsCallInitConfig();

  // Messages, by these names.
  void NCallShowConfirm(std::string_view data);
  void NCallInfo(std::string_view text);
  void NCallWarning(std::string_view text);
  void NCallError(std::string_view text);
  void NCallApmSystem(std::string_view str);
  bool OnMessage(std::string_view name, std::string_view text) override;

  // Sends a performance report: server, user, code, message.
  using SendReport =
      engine::Callback<void(int32_t server_id, const std::string& uid, int32_t code, const std::string& code_msg)>;
  static SendReport& sendReport();

 protected:
  // Whoever is named last receives the messages.
  static void ReceiveAt(const engine::GameObject& object);

 private:
  static engine::HostValue Ask(const std::string& name, const engine::HostArguments& args);

  struct Confirm { ShowConfirmCallback onOk, onCancel; };
  struct Shared {
    engine::Ref<BaseNativeProxy> instance;
    uint64_t showConfirmCallbackId = 0;
    std::map<uint64_t, Confirm> showConfirmCallbackDict;
    SendReport sendReport;
  };
};

}  // namespace platform_sdk
