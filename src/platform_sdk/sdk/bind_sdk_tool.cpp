#include "platform_sdk/bindings.h"
#include "platform_sdk/sdk/qvsdk_tool.h"

namespace platform_sdk {

void BindSdk(lua::Registry& r) {
  r.cls<QVSDKTool>("Game.SDK.QVSDKTool")
      .prop<&QVSDKTool::Instance>("Instance")
      .prop<[] { return QVSDKTool::Instance().SUCCESS_CODE; },
            [](int32_t code) { QVSDKTool::Instance().SUCCESS_CODE = code; }>("SUCCESS_CODE")
      .members<&QVSDKTool::SetInitCallback, &QVSDKTool::Release, &QVSDKTool::Login, &QVSDKTool::SwitchUser,
               &QVSDKTool::SetLoginCallback, &QVSDKTool::SetOauthData, &QVSDKTool::LogTLogEvent, &QVSDKTool::Pay,
               &QVSDKTool::LogPayFinish, &QVSDKTool::SetCallbackRecordVoice, &QVSDKTool::FinishRecordVoice,
               &QVSDKTool::UploadVoice, &QVSDKTool::DownloadVoice, &QVSDKTool::ShowExitDialog,
               &QVSDKTool::InvokeFunction, &QVSDKTool::GetPlatformInfo, &QVSDKTool::GetDeviceInfo,
               &QVSDKTool::GetPlatformInfoAsync, &QVSDKTool::GetDeviceInfoAsync, &QVSDKTool::IsSupport>();
}

}  // namespace platform_sdk
