// The player's clocks as they stood when the frame began, for code that must agree on one time within a frame. The
// application refreshes them before the scripts run. Seconds.
#pragma once

#include "engine/player.h"

namespace core {

class TimeHelper {
 public:
  static void Update() {
    const engine::Clock& clock = engine::Player::Current().clock;
    _curTime = float(clock.Time());
    _curRealTime = float(clock.UnscaledTime());
    _curDeltaTime = clock.DeltaTime();
    _curRealDeltaTime = clock.UnscaledDeltaTime();
  }
  static float curRealTime() { return _curRealTime; }

  inline static float _curTime = 0;
  inline static float _curRealTime = 0;
  inline static float _curDeltaTime = 0;
  inline static float _curRealDeltaTime = 0;
};

}  // namespace core
