// The one source of time. Only `Player::Frame` moves it, so a test decides when a second has passed; the headless
// player lets real time run inside a frame as well, for work that keeps to a budget.
#pragma once

#include <chrono>
#include <cstdint>
#include <limits>
#include <optional>

#include "engine/scene/ref.h"

namespace engine {

class Clock {
 public:
  // Since the player started, in seconds. Scaled time stands still at scale 0.
  double Time() const { return _scaled; }
  double UnscaledTime() const { return _unscaled; }
  // Counts long frames in full, and moves on inside a frame too, where `runsInsideFrames` is set.
  double RealTime() const;

  float DeltaTime() const { return _delta; }
  float UnscaledDeltaTime() const { return _unscaledDelta; }
  // Follows slowly, so that one long frame shakes nothing.
  float SmoothDeltaTime() const { return _smoothDelta; }
  int64_t FrameCount() const { return _frame; }

  float timeScale = 1.0f;
  Holds holds;  // of the scale
  float fixedDeltaTime = 0.02f;
  // A device may sleep for a night: no game can make up for that in one frame.
  float longestFrame = std::numeric_limits<float>::infinity();

  // Wall time: UTC in microseconds since 1970.
  int64_t UtcMicroseconds() const { return _utcAtStart + int64_t(RealTime() * 1e6); }
  void SetUtcMicroseconds(int64_t now) { _utcAtStart = now - int64_t(RealTime() * 1e6); }
  void FollowDevice();  // its present wall time
  // How far the device's calendar is ahead of UTC at that moment: summer time changes it.
  int64_t ZoneSeconds(int64_t utcSeconds) const;
  int64_t ZoneSeconds() const { return ZoneSeconds(UtcMicroseconds() / 1'000'000); }
  std::optional<int> utcOffsetMinutes;  // instead of the device's zone, all the year round

  bool runsInsideFrames = false;

  // Player only.
  void Advance(float seconds);

 private:
  double _scaled = 0, _unscaled = 0, _real = 0;
  float _delta = 0, _unscaledDelta = 0, _smoothDelta = 0;
  int64_t _frame = 0;
  int64_t _utcAtStart = 0;
  std::chrono::steady_clock::time_point _frameStart = std::chrono::steady_clock::now();
};

}  // namespace engine
