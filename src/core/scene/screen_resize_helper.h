// Follows the size of the screen and tells those who lay out by it. Layouts are made for a screen of 1080 x 2400: tall
// screens keep its width, all others its height.
#pragma once

#include "engine/callback.h"
#include "engine/math.h"
#include "engine/parts.h"

namespace core {

class ScreenResizeHelper {
 public:
  using OnScreenResize = engine::Callback<void()>;

  // Takes the current size and forgets all callbacks; the size of the first call stays known as the original one.
  static void Init();
  // Once a frame.
  static void Update();

  // In pixels.
  static int width() { return Its()._width; }
  static int height() { return Its()._height; }
  static int origionWidth() { return Its()._origionWidth; }
  static int origionHeight() { return Its()._origionHeight; }

  static bool isFitWidth();
  // Layout units a pixel.
  static float resolutionScale() { return Its()._resolutionScale; }
  static engine::Vector2 ScreenSize();   // in layout units
  static engine::Vector2 BGSizeDelta();  // a square that covers the screen either way round

  // Where the host's menu button lies: this platform has none.
  static engine::Vector2 GetWXMenuRectLB() { return {}; }

  // Added twice, it is called twice, and a warning logged.
  static void AddCallback(const OnScreenResize& osr);
  // The last one added that is equal.
  static void RemoveCallback(const OnScreenResize& osr) { Its()._onScreenResize.Remove(osr); }
  static void RemoveAllCallback() { Its()._onScreenResize.Clear(); }

 private:
  static ScreenResizeHelper& Its() { return engine::Part<ScreenResizeHelper>(); }
  void Store(int width, int height);

  bool _initOrigionSize = false;
  int _origionWidth = 0, _origionHeight = 0;
  int _width = 0, _height = 0;
  engine::CallbackList<void()> _onScreenResize;
  float _resolutionScale = 0;
};

}  // namespace core
