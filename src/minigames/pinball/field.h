// The measures of a pinball board. All places on it are in its own units: 6 wide, centred, y up.
#pragma once

#include "engine/math.h"

namespace minigames {

struct PinBallField {
  static constexpr float GW = 6.0f;
  static constexpr float Aspect = 0.58f;
  static constexpr float GH = GW / Aspect;
  static constexpr float ShapeBaseSizePixels = 128.0f;
  static constexpr float DangerLineLocalY = 2.78f;

  // From the shares that layouts are written in, which count from the upper left corner.
  static constexpr float Ux(float x) { return (x - 0.5f) * GW; }
  static constexpr float Uy(float y) { return (0.5f - y) * GH; }
};

}  // namespace minigames
