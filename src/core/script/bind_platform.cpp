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
      .members<&PlatformUtils::GetPlatform>()
      .fn<[](int width, int height) { PlatformUtils::SetResolution(width, height); }>("SetResolution")
      .fn<[](int width, int height, bool full) { PlatformUtils::SetResolution(width, height, full); }>("SetResolution")
      .members<&PlatformUtils::SetFPS, &PlatformUtils::GetPixelRatio, &PlatformUtils::SetPixelRatio,
               &PlatformUtils::IsMobileBrowser, &PlatformUtils::HasMicrophonePermission>()
      .fn<&PlatformUtils::ProcTask>("ProcTask", lua::Any(), lua::Any());
  r.cls<PreferenceStore>("Plugins.Utils.PreferenceStore")
      .members<&PreferenceStore::SetInt>()
      .fn<&PreferenceStore::GetInt>("GetInt", 0)
      .members<&PreferenceStore::SetString>()
      .fn<&PreferenceStore::GetString>("GetString", "")
      .members<&PreferenceStore::SetFloat>()
      .fn<&PreferenceStore::GetFloat>("GetFloat", 0)
      .members<&PreferenceStore::DeleteKey, &PreferenceStore::HasKey, &PreferenceStore::Save>();
  r.cls<QualitySettingsUtils>("Plugins.Utils.QualitySettingsUtils")
      .members<&QualitySettingsUtils::SetSkinWeight, &QualitySettingsUtils::SetAnisotropicFiltering,
               &QualitySettingsUtils::SetTextureQuality>()
      .prop<&QualitySettingsUtils::lodBias, &QualitySettingsUtils::SetLodBias>("lodBias")
      .prop<&QualitySettingsUtils::antiAliasing, &QualitySettingsUtils::SetAntiAliasing>("antiAliasing")
      .prop<&QualitySettingsUtils::renderPipeline, &QualitySettingsUtils::SetRenderPipeline>("renderPipeline");
  r.callback<void()>("Plugins.Utils.ScreenResizeHelper.OnScreenResize");
  r.cls<ScreenResizeHelper>("Plugins.Utils.ScreenResizeHelper")
      .members<&ScreenResizeHelper::Init, &ScreenResizeHelper::Update>()
      .prop<&ScreenResizeHelper::width>("width")
      .prop<&ScreenResizeHelper::height>("height")
      .prop<&ScreenResizeHelper::origionWidth>("origionWidth")
      .prop<&ScreenResizeHelper::origionHeight>("origionHeight")
      .prop<&ScreenResizeHelper::isFitWidth>("isFitWidth")
      .members<&ScreenResizeHelper::ScreenSize, &ScreenResizeHelper::GetWXMenuRectLB, &ScreenResizeHelper::AddCallback,
               &ScreenResizeHelper::RemoveCallback>();
  r.cls<ShaderUtils>("Plugins.Utils.ShaderUtils").members<&ShaderUtils::Find>();
  r.cls<PermissionUtils>("GameEngine.Utils.PermissionUtils")
      .ctor<>()
      .members<&PermissionUtils::HasUserPermission, &PermissionUtils::RequestUserPermission>();
}

}  // namespace core
