#include "ui/capture/ui_capture.h"

#include "core/scene/screen_resize_helper.h"
#include "engine/scene/game_object.h"
#include "engine/ui/raw_image.h"

namespace ui {

using namespace engine;

void UICapture::OnStart() {
  if (_capture.FindCamera())
    _capture.Begin(core::ScreenResizeHelper::width(), core::ScreenResizeHelper::height(),
                   {this, &UICapture::AddCaptureCommands});
}

void UICapture::AddCaptureCommands(const TargetId& picture, CommandBuffer& commands) {
  commands.Blit(picture, _capture.Texture());
  if (auto* const image = Owner().GetComponent<RawImage>()) image->texture = _capture.Texture();
}

void UICapture::OnDestroy() {
  if (auto* const image = Owner().GetComponent<RawImage>()) image->texture = nullptr;
  _capture.Release();
}

}  // namespace ui
