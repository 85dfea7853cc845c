#include "core/script/script_paths.h"
#include "ui/bindings.h"
#include "ui/capture/screen_capture_helper.h"
#include "ui/capture/ui_mask.h"
#include "ui/capture/ui_video_player_helper.h"

namespace ui {

void BindCapture(lua::Registry& registry) {
  registry.cls<UIMask, engine::Component>(core::paths::UIMask)
      .fn<&UIMask::SetMaskType>("SetMaskType")
      .fn<&UIMask::SetBGColor>("SetBGColor")
      .prop<&UIMask::CurrentMaskType>("CurrentMaskType")
      .prop<&UIMask::bgColor>("bgColor")
      .prop<&UIMask::defaultUIResolutionBlurSize>("defaultUIResolutionBlurSize")
      .prop<&UIMask::maskSprite>("maskSprite");

  using Capture = ScreenCaptureHelper;
  registry.cls<Capture>(core::paths::ScreenCaptureHelper)
      .ctor<>()
      .fn<&Capture::ScreenCapture>("ScreenCapture", false, std::nullopt)
      .fn<&Capture::ScreenCaptureWithScaleAndOffset>("ScreenCaptureWithScaleAndOffset", false, std::nullopt)
      .fn<&Capture::Clear>("Clear")
      .fn<&Capture::ClearCache>("ClearCache");

  using Video = UIVideoPlayerHelper;
  using Action = Video::Action;
  registry.cls<Video>("Halvent.HalventEngine.UI.UIVideoPlayerHelper")
      .ctor<const engine::GameObject*, engine::RenderTarget*, Action, Action, Action, Action>(nullptr)
      .fn<&Video::ChangeUrl>("ChangeUrl")
      .fn<&Video::PlayOnlineUrl>("PlayOnlineUrl")
      .fn<&Video::SetFrameReadyCallback>("SetFrameReadyCallback")
      .fn<&Video::ClearFrameReadyCallback>("ClearFrameReadyCallback")
      .fn<&Video::DisposeVideo>("DisposeVideo");
}

}  // namespace ui
