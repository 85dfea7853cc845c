#include "ui/bindings.h"
#include "ui/capture/screen_capture_helper.h"
#include "ui/capture/ui_mask.h"
#include "ui/capture/ui_video_player_helper.h"

namespace ui {

void BindCapture(lua::Registry& registry) {
  registry.cls<UIMask, engine::Component>()
      .members<&UIMask::SetMaskType, &UIMask::SetBGColor>()
      .prop<&UIMask::CurrentMaskType>("CurrentMaskType")
      .members<&UIMask::bgColor, &UIMask::defaultUIResolutionBlurSize, &UIMask::maskSprite>();

  using Capture = ScreenCaptureHelper;
  registry.cls<Capture>("GameEngine.Utils.ScreenCaptureHelper")
      .ctor<>()
      .fn<&Capture::ScreenCapture>("ScreenCapture", false, std::nullopt)
      .fn<&Capture::ScreenCaptureWithScaleAndOffset>("ScreenCaptureWithScaleAndOffset", false, std::nullopt)
      .members<&Capture::Clear, &Capture::ClearCache>();

  using Video = UIVideoPlayerHelper;
  using Action = Video::Action;
  registry.cls<Video>("Halvent.HalventEngine.UI.UIVideoPlayerHelper")
      .ctor<const engine::GameObject*, engine::RenderTarget*, Action, Action, Action, Action>(nullptr)
      .members<&Video::ChangeUrl, &Video::PlayOnlineUrl, &Video::SetFrameReadyCallback,
               &Video::ClearFrameReadyCallback, &Video::DisposeVideo>();
}

}  // namespace ui
