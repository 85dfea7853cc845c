// The player's clocks as they stood when the frame began, for code that must agree on one time within a frame. The
// application refreshes them before the scripts run. Seconds.
#pragma once

#include "engine/player.h"

namespace core {

struct TimeHelper {
  static void Update() {
    const engine::Clock& clock = engine::Player::Current().clock;
    engine::Part<TimeHelper>() = {float(clock.Time()), float(clock.UnscaledTime()), clock.DeltaTime(),
                                  clock.UnscaledDeltaTime()};
  }
  static float curRealTime() { return engine::Part<TimeHelper>()._curRealTime; }

  float _curTime = 0;
  float _curRealTime = 0;
  float _curDeltaTime = 0;
  float _curRealDeltaTime = 0;
};

}  // namespace core
