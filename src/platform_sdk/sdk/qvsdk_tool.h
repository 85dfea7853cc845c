// The game's one entry to the phone's SDK, for the scripts and for the start of the application: log in, pay, record
// voice, log events, ask facts. What the SDK answers later reaches the callbacks on the main thread, as a number or as
// JSON. Main thread only.
//
//   local sdk = Game.SDK.QVSDKTool.Instance
//   sdk:SetLoginCallback(function(json) ... end)   -- {"code":1, "msg": "", "args": {"uid":"7"}}
//   sdk:SetInitCallback(function(code) if code == 1 then sdk:Login() end end)
#pragma once

#include <string>
#include <type_traits>

#include "core/format.h"
#include "engine/console.h"
#include "lua/any.h"
#include "platform_sdk/sdk/qvsdk.h"

namespace platform_sdk {

class QVSDKTool {
 public:
  using CodeCallback = engine::Callback<void(int32_t)>;
  using TextCallback = engine::Callback<void(Text)>;

  static QVSDKTool& Instance() { return engine::Part<QVSDKTool>(); }

  // For the scripts alone: answers have the codes of `QVCode`.
  int32_t SUCCESS_CODE = 0, FAIL_CODE = 1;

  // 1 as soon as the SDK is ready; logging in and out, authorisation data and payment logs do nothing before.
  void SetInitCallback(CodeCallback callback);
  void Release(CodeCallback callback);
  // What comes of the next three is told to the login callback.
  void Login();
  void Logout();
  void SwitchUser();
  void SetLoginCallback(TextCallback callback);
  void SetOauthData(const Text& oauthData);
  void LogTLogEvent(const Text& eventName);
  // Gives the payment's number, which stands in its answers.
  int32_t Pay(const Text& payInfo, TextCallback callback);
  // The SDK takes only the first.
  void LogPayFinish(const Text& payInfo, const lua::Any& amount, const Text& orderId, const Text& currency);

  void SetCallbackRecordVoice(TextCallback callback);
  void FinishRecordVoice(TextCallback callback);
  // The code under which others can load it, or "false".
  int32_t UploadVoice(const Text& roleId, const Text& serverId, const Text& voicePath, TextCallback callback);
  // The code, with "false|" before it for a failure.
  void DownloadVoice(const Text& voiceCode, const Text& serverId, const Text& savePath, TextCallback callback);

  void ShowExitDialog(CodeCallback callback);
  void InvokeFunction(const Text& apiName, const Text& paramJson, TextCallback callback);
  void CheckUpdate(CodeCallback callback);

  // JSON of `platform::PlatformInfo` and `platform::DeviceInfo`. Only answers from after the initialisation are kept.
  std::string GetPlatformInfo();
  std::string GetDeviceInfo();
  void GetPlatformInfoAsync(TextCallback callback);
  void GetDeviceInfoAsync(TextCallback callback);
  bool IsSupport(const Text& apiName);

  static std::string FormatJson(int32_t code, const Text& msg, const Text& args);
  template <class... A>
  static void LogError(std::string_view format, const A&... arguments) {
    engine::Console::Error("[QVSDKTool] " + core::Format(format, arguments...));
  }
  template <class... A>
  static void LogWarning(std::string_view format, const A&... arguments) {
    engine::Console::Warning("[QVSDKTool] " + core::Format(format, arguments...));
  }

 private:
  // On the main thread, through the queue that everything for the scripts goes through.
  template <class T>
  static void ActionInvokeWrap(const engine::Callback<void(T)>& callback, std::type_identity_t<T> value);
  template <class Info>
  std::string GetInfo(const char* apiName, Text& known);
  template <class Info>
  void GetInfoAsync(const char* apiName, const char* warned, const char* logged, Text& known, TextCallback callback);
  static void Invoke(const Text& apiName, QVParam* param, TextCallback callback);

  bool _initSuccess = false, _initTLogEventSuccess = false;
  int32_t _payIncrementId = 0;
  Text _platformInfoString, _deviceInfoString;
};

}  // namespace platform_sdk
