#include "ui/capture/scene_capture.h"

#include <utility>

#include "engine/console.h"
#include "terrain/scene/camera_utils.h"

namespace ui {

using namespace engine;

bool SceneCapture::FindCamera() {
  if (!_baseCam) _baseCam = terrain::CameraUtils::GetSceneCamera();
  if (!_baseCam) Console::Error("BaseCam丢失或者不可用");
  return bool(_baseCam);
}

void SceneCapture::Begin(int width, int height, Record record) {
  Stop();
  if (!_texture || _texture->Width() != width || _texture->Height() != height) {
    RenderTarget::ReleaseTemporary(_texture.Get());
    _texture = RenderTarget::GetTemporary(width, height, PixelFormat::RGBA32, 24);
  }
  _action = [this, record = std::move(record)](const TargetId& picture, CommandBuffer& commands) {
    if (_texture) return record(picture, commands);
    Console::Log("vdm  AddCaptureCommands texture == null");
    StopAfterThisPicture();
  };
  render::CameraCaptureBridge::AddCaptureAction(*_baseCam, _action);
}

void SceneCapture::Release() {
  Stop();
  RenderTarget::ReleaseTemporary(_texture.Get());
}

}  // namespace ui
