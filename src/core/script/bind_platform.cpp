#include "core/permission_utils.h"
#include "core/platform_utils.h"
#include "core/preference_store.h"
#include "core/quality_settings_utils.h"
#include "core/scene/screen_resize_helper.h"
#include "core/scene/shader_utils.h"
#include "core/script/bindings.h"

namespace core {

namespace {
using Key = std::string_view;
}

void BindPlatform(lua::Registry& r) {
  r.cls<PlatformUtils>("Plugins.Utils.PlatformUtils")
      .fn<&PlatformUtils::GetPlatform>("GetPlatform")
      .fn<[](int width, int height) { PlatformUtils::SetResolution(width, height); }>("SetResolution")
      .fn<[](int width, int height, bool full) { PlatformUtils::SetResolution(width, height, full); }>("SetResolution")
      .fn<&PlatformUtils::SetFPS>("SetFPS")
      .fn<&PlatformUtils::GetPixelRatio>("GetPixelRatio")
      .fn<&PlatformUtils::SetPixelRatio>("SetPixelRatio")
      .fn<&PlatformUtils::IsMobileBrowser>("IsMobileBrowser")
      .fn<&PlatformUtils::HasMicrophonePermission>("HasMicrophonePermission")
      .fn<&PlatformUtils::ProcTask>("ProcTask", lua::Any(), lua::Any());
  r.cls<PreferenceStore>("Plugins.Utils.PreferenceStore")
      .fn<&PreferenceStore::SetInt>("SetInt")
      .fn<&PreferenceStore::GetInt>("GetInt", 0)
      .fn<&PreferenceStore::SetString>("SetString")
      .fn<&PreferenceStore::GetString>("GetString", "")
      .fn<&PreferenceStore::SetFloat>("SetFloat")
      .fn<&PreferenceStore::GetFloat>("GetFloat", 0)
      .fn<&PreferenceStore::DeleteKey>("DeleteKey")
      .fn<&PreferenceStore::HasKey>("HasKey")
      .fn<&PreferenceStore::Save>("Save");
  r.cls<QualitySettingsUtils>("Plugins.Utils.QualitySettingsUtils")
      .fn<&QualitySettingsUtils::SetSkinWeight>("SetSkinWeight")
      .fn<&QualitySettingsUtils::SetAnisotropicFiltering>("SetAnisotropicFiltering")
      .fn<&QualitySettingsUtils::SetTextureQuality>("SetTextureQuality")
      .prop<&QualitySettingsUtils::lodBias, &QualitySettingsUtils::SetLodBias>("lodBias")
      .prop<&QualitySettingsUtils::antiAliasing, &QualitySettingsUtils::SetAntiAliasing>("antiAliasing")
      .prop<&QualitySettingsUtils::renderPipeline, &QualitySettingsUtils::SetRenderPipeline>("renderPipeline");
  r.callback<void()>("Plugins.Utils.ScreenResizeHelper.OnScreenResize");
  r.cls<ScreenResizeHelper>("Plugins.Utils.ScreenResizeHelper")
      .fn<&ScreenResizeHelper::Init>("Init")
      .fn<&ScreenResizeHelper::Update>("Update")
      .prop<&ScreenResizeHelper::width>("width")
      .prop<&ScreenResizeHelper::height>("height")
      .prop<&ScreenResizeHelper::origionWidth>("origionWidth")
      .prop<&ScreenResizeHelper::origionHeight>("origionHeight")
      .prop<&ScreenResizeHelper::isFitWidth>("isFitWidth")
      .fn<&ScreenResizeHelper::ScreenSize>("ScreenSize")
      .fn<&ScreenResizeHelper::GetWXMenuRectLB>("GetWXMenuRectLB")
      .fn<&ScreenResizeHelper::AddCallback>("AddCallback")
      .fn<&ScreenResizeHelper::RemoveCallback>("RemoveCallback");
  r.cls<ShaderUtils>("Plugins.Utils.ShaderUtils").fn<&ShaderUtils::Find>("Find");
  r.cls<PermissionUtils>("GameEngine.Utils.PermissionUtils")
      .ctor<>()
      .fn<&PermissionUtils::HasUserPermission>("HasUserPermission")
      .fn<&PermissionUtils::RequestUserPermission>("RequestUserPermission");
}

}  // namespace core
