#include "platform_sdk/bindings.h"
#include "platform_sdk/sdk/qvsdk_tool.h"

namespace platform_sdk {

void BindSdk(lua::Registry& r) {
  r.cls<QVSDKTool>("Game.SDK.QVSDKTool")
      .prop<&QVSDKTool::Instance>("Instance")
      .prop<[] { return QVSDKTool::Instance().SUCCESS_CODE; },
            [](int32_t code) { QVSDKTool::Instance().SUCCESS_CODE = code; }>("SUCCESS_CODE")
      .fn<&QVSDKTool::SetInitCallback>("SetInitCallback")
      .fn<&QVSDKTool::Release>("Release")
      .fn<&QVSDKTool::Login>("Login")
      .fn<&QVSDKTool::SwitchUser>("SwitchUser")
      .fn<&QVSDKTool::SetLoginCallback>("SetLoginCallback")
      .fn<&QVSDKTool::SetOauthData>("SetOauthData")
      .fn<&QVSDKTool::LogTLogEvent>("LogTLogEvent")
      .fn<&QVSDKTool::Pay>("Pay")
      .fn<&QVSDKTool::LogPayFinish>("LogPayFinish")
      .fn<&QVSDKTool::SetCallbackRecordVoice>("SetCallbackRecordVoice")
      .fn<&QVSDKTool::FinishRecordVoice>("FinishRecordVoice")
      .fn<&QVSDKTool::UploadVoice>("UploadVoice")
      .fn<&QVSDKTool::DownloadVoice>("DownloadVoice")
      .fn<&QVSDKTool::ShowExitDialog>("ShowExitDialog")
      .fn<&QVSDKTool::InvokeFunction>("InvokeFunction")
      .fn<&QVSDKTool::GetPlatformInfo>("GetPlatformInfo")
      .fn<&QVSDKTool::GetDeviceInfo>("GetDeviceInfo")
      .fn<&QVSDKTool::GetPlatformInfoAsync>("GetPlatformInfoAsync")
      .fn<&QVSDKTool::GetDeviceInfoAsync>("GetDeviceInfoAsync")
      .fn<&QVSDKTool::IsSupport>("IsSupport");
}

}  // namespace platform_sdk
