// Watches for circles drawn on the screen in one go, by one finger or the mouse, and raises the script event
// "OnGestureDone" with "circle2" once there are enough: a hidden way into developer tools.
#pragma once

#include <vector>

#include "core/game_define.h"
#include "engine/math.h"
#include "engine/scene/component.h"

namespace app {

class GestureHelper : public engine::Component {
 public:
  bool isTouchInput = core::GameDefine::PLATFORM_ANDROID || core::GameDefine::PLATFORM_IOS;
  bool isMouseInput() const { return !isTouchInput; }

  int32_t gestureCount = 0;       // circles so far
  int32_t numOfCircleToShow = 2;  // circles that are enough

  // Takes the frame's input; true when a circle has just been completed and there are enough.
  bool isGestureDone();

  void OnStart() override;
  void OnFrame() override;

 private:
  void SampleTouch();
  void SampleMouse();
  void AddPoint(engine::Vector2 point);
  void Restart();

  float _gestureLength = 0;
  engine::Vector2 _gestureSum;
  std::vector<engine::Vector2> _gestureDetector;  // the stroke, in pixels
};

}  // namespace app
