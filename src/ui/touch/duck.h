// Fingers, and the areas of the screen that take them. An area derives from `Duck` and is added to the touch layer,
// which offers it every finger that comes down beside the user interface.
#pragma once

#include <cstdint>
#include <memory>

#include "engine/math.h"
#include "engine/scene/game_object.h"

namespace ui {

class Duck;

enum class DuckPhase : int32_t {
  Began,  // came down in this frame
  Touch,
  Wait,   // only while the touch layer looks for the finger's news
  Ended   // no finger: free for the next one
};

// One of the fingers that may be down at once. Positions are pixels of the screen, times are seconds of the unscaled
// clock.
struct DuckFinger : std::enable_shared_from_this<DuckFinger> {
  engine::Vector2 startPosition, deltaPosition, nowPosition;
  float startTime = 0, deltaTime = 0, useTime = 0, nowTime = 0;
  DuckPhase phase = DuckPhase::Ended;

  // Settled when it comes down, for as long as it stays.
  bool onGUI = false, onDuck = false;
  std::shared_ptr<Duck> thisDuck;         // who took it
  engine::Ref<engine::GameObject> uiGO;   // the topmost element under it

  int32_t touchIndex = 0;  // its own place among the fingers
  int32_t fingerId = 0;    // the platform's
};

class Duck {
 public:
  virtual ~Duck() = default;
  virtual void Update() = 0;  // once a frame, behind the fingers' news
  virtual bool CanDuck(const DuckFinger& finger) const = 0;
  virtual void OnStart(DuckFinger& finger) = 0;
  virtual void OnTouch(DuckFinger& finger) = 0;
  virtual void OnEnd(DuckFinger& finger) = 0;
};

}  // namespace ui
