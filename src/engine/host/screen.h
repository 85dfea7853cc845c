// The device's screen and the quality of the picture, as plain settings: tests and the host set them, the system reads
// and changes them. Nothing is shown.
#pragma once

#include <limits>

#include "engine/math.h"
#include "engine/scene/ref.h"

namespace engine {

struct Screen {
  int width = 1080, height = 2400;     // pixels
  Rect safeArea{0, 0, 1080, 2400};     // free of notches and round corners
  bool fullScreen = true;
  int targetFrameRate = -1;            // -1 = the platform's own
  static constexpr int NeverSleep = -1, SystemSleep = -2;
  int sleepTimeout = SystemSleep;      // seconds without a touch, or one of these

  // The safe area keeps its share of the screen. A size without pixels changes nothing.
  void SetResolution(int newWidth, int newHeight, bool newFullScreen) {
    if (newWidth <= 0 || newHeight <= 0) return;
    const float x = float(newWidth) / float(width), y = float(newHeight) / float(height);
    safeArea = {safeArea.x * x, safeArea.y * y, safeArea.width * x, safeArea.height * y};
    width = newWidth;
    height = newHeight;
    fullScreen = newFullScreen;
  }
};

struct QualitySettings {
  int skinWeights = 4;           // bones that move one vertex
  int anisotropicFiltering = 1;  // 0 off, 1 as each texture says, 2 on
  int textureMipmapLimit = 0;    // finest levels left out
  float lodBias = 1;
  int antiAliasing = 0;          // samples
  int maximumShaderLod = std::numeric_limits<int>::max();
  bool billboardsFaceCameraPosition = false;
  AnyRef renderPipeline;
};

}  // namespace engine
