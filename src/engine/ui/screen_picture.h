// What the user sees, as a picture. The screen keeps no pixels, so it is drawn anew for whoever asks: all cameras that
// look at the screen, and over them the canvases that lie on it.
#pragma once

#include "engine/graphics/texture.h"
#include "engine/math.h"

namespace engine {

// The caller destroys it. `area` is in pixels from the lower left corner; what lies outside the screen is left out, and
// an empty one gives a single pixel.
Texture& CaptureScreen(const Rect& area);

}  // namespace engine
