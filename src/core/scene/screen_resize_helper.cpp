#include "core/scene/screen_resize_helper.h"

#include <algorithm>

#include "core/base_logger.h"
#include "engine/console.h"
#include "engine/parts.h"
#include "engine/screen.h"

namespace core {

static constexpr float LayoutWidth = 1080, LayoutHeight = 2400, LayoutRatio = 0.45f;

void ScreenResizeHelper::Init() {
  const engine::Screen& screen = engine::Part<engine::Screen>();
  Store(screen.width, screen.height);
  if (!std::exchange(initOrigionSize, true)) {
    _origionWidth = _width;
    _origionHeight = _height;
  }
  RemoveAllCallback();
}

void ScreenResizeHelper::Update() {
  const engine::Screen& screen = engine::Part<engine::Screen>();
  if (screen.width == _width && screen.height == _height) return;
  Store(screen.width, screen.height);
  // Nobody is told twice, so one fault must not keep the news from the others.
  engine::Console::GuardEach(_onScreenResize);
}

void ScreenResizeHelper::Store(int width, int height) {
  _width = width;
  _height = height;
  _resolutionScale = isFitWidth() ? LayoutWidth / float(_width) : LayoutHeight / float(_height);
}

bool ScreenResizeHelper::isFitWidth() { return float(_width) / float(_height) <= LayoutRatio; }

engine::Vector2 ScreenResizeHelper::ScreenSize() {
  const float width = float(_width), height = float(_height);
  if (isFitWidth()) return {LayoutWidth, height / width * LayoutWidth};
  return {width / height * LayoutHeight, LayoutHeight};
}

engine::Vector2 ScreenResizeHelper::BGSizeDelta() {
  const float side = float(int(_resolutionScale * float(std::max(_width, _height))) + 2);
  return {side, side};
}

void ScreenResizeHelper::AddCallback(const OnScreenResize& osr) {
  if (!osr) return;
  if (const auto callbacks = _onScreenResize.Snapshot())
    for (const auto& callback : *callbacks)
      if (callback == osr)
        BaseLogger::Warning("ScreenResizeHelper AddCallback duplicate ({0})", Demangle(typeid(*osr.GetTarget()).name()));
  _onScreenResize.Add(osr);
}

void ScreenResizeHelper::ResetForTests() {
  initOrigionSize = false;
  _origionWidth = _origionHeight = _width = _height = 0;
  _resolutionScale = 0;
  RemoveAllCallback();
}

}  // namespace core
