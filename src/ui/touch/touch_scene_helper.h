// Lets scripts drag a scene with a finger and tap what is in it. Of a finger that comes down on the scene's touch layer
// it tells, in each frame, by how much the scene has moved under the camera since; the scripts move the one or the
// other.
#pragma once

#include <string>

#include "engine/callback.h"
#include "engine/graphics/camera.h"
#include "engine/parts.h"
#include "ui/touch/duck.h"

namespace ui {

// Takes every finger.
class DuckTouch final : public Duck {
 public:
  engine::Callback<void(DuckFinger&)> onStart, onTouch, onUp;

  void Dispose();

  void Update() override {}
  bool CanDuck(const DuckFinger&) const override { return true; }
  void OnStart(DuckFinger& finger) override { onStart(finger); }
  void OnTouch(DuckFinger& finger) override { onTouch(finger); }
  void OnEnd(DuckFinger& finger) override { onUp(finger); }
};

class TouchSceneHelper {
 public:
  using TouchStartFunc = engine::Callback<void(engine::Vector2 start_pos)>;
  using TouchUpdateFunc =
      engine::Callback<void(engine::Vector3 delta_pos, engine::Vector2 mouse_pos, bool can_click, bool motion_end)>;
  using TouchClickFunc = engine::Callback<void(engine::Vector2 click_pos)>;
  using TouchUpFunc = engine::Callback<void(DuckFinger* end_pos, bool motion_end)>;  // null when the drag was cut off

  static TouchSceneHelper& instance() { return engine::Part<TouchSceneHelper>(); }

  // To be paired with `DisableTouch`. A world touch drags over the ground, along x and z; else along x and y.
  void EnableTouch(engine::Camera* touch_camera, bool world_touch, TouchStartFunc startFunc, TouchUpdateFunc updateFunc,
                   TouchClickFunc clickFunc, TouchUpFunc upFunc, std::string touch_layer);
  // With this and the next one, a drag that is under way ends untold.
  void DisableTouch();
  // Whether drags are told of frame by frame.
  void SetTouchState(bool flag);
  void ResetTouch();

  // Tells once more where the drag is.
  void Update();
  void forceTouchUp();

 private:
  static constexpr float _check_move_dist = 3;  // pixels; a finger that moves as far makes no click

  void Press(DuckFinger& finger);
  void Follow(DuckFinger& finger);
  void Release(DuckFinger& finger);
  std::optional<engine::Vector3> ScenePoint(engine::Vector2 screenPoint) const;

  std::shared_ptr<DuckTouch> _duck;
  bool _is_enable = false;
  engine::Ref<engine::Camera> _touch_camera;
  std::string _touch_layer = "T4M";
  TouchStartFunc _touchStartFunc;
  TouchUpdateFunc _touchUpdateFunc;
  TouchClickFunc _touchClickFunc;
  TouchUpFunc _touchUpFunc;
  bool _world_touch = true;

  bool _click_down = false;  // a drag is under way
  int32_t _cur_touch_id = -1;
  engine::Vector2 _down_pos;
  engine::Vector3 _world_x_fix, _world_y_fix;  // what a pixel is in the world, as the press found it
  float _total_move_dist = 0;                  // pixels, the furthest from the press
};

}  // namespace ui
