#include "engine/clock.h"

namespace engine {

double Clock::RealTime() const {
  if (!runsInsideFrames) return _unscaled;
  return _unscaled + std::chrono::duration<double>(std::chrono::steady_clock::now() - _frameStart).count();
}

void Clock::Advance(float unscaledDelta) {
  _unscaledDelta = unscaledDelta;
  _delta = unscaledDelta * timeScale;
  _unscaled += unscaledDelta;
  _scaled += _delta;
  _frameStart = std::chrono::steady_clock::now();
  ++_frame;
}

}  // namespace engine
