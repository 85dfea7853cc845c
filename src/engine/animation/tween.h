// Moves a value from where it stands to an end value over time, by an ease curve. `Tweens`, a part of the player, holds the
// running ones and advances them in each frame after the routines, where animation has its place, by scaled time.
//
//   auto fall = Part<Tweens>().Move(node, Space::Local, &Vector3::y, 0, 1.5f);
//   fall->ease = 30;
//   fall->completed = [] { ... };
#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "engine/callback.h"
#include "engine/math.h"
#include "engine/ref.h"

namespace engine {

class Transform;
enum class Space { World, Local };

// Content and scripts name the curves by number. 1 is linear; from 2 on stand three for each family: accelerating,
// decelerating, both. The families are sine, square, cube, power of 4, power of 5, exponential, circle, elastic,
// overshooting and bouncing, up to 31. 0, the default, and all other numbers are 6: decelerating by the square.
float Ease(int curve, float time);

enum class LoopType { Restart, BackAndForth, Incremental };

// Runs from the frame after its start; until then all settings may be made.
class Tween {
 public:
  float duration = 0;
  float delay = 0;  // the start value is read when it is over
  int ease = 0;
  int loops = 1;  // below 0 = for ever
  LoopType loopType = LoopType::Restart;
  // One of the two is called, once. A tween is killed by `Kill` or because its target no longer exists.
  Callback<void()> completed, killed;

  bool IsActive() const { return _active; }
  // The value stays where it is.
  void Kill();

 private:
  friend class Tweens;
  void Advance(double now);

  AnyRef _target;
  double _start = 0;
  std::function<std::function<void(float)>()> _begin;
  std::function<void(float)> _apply;
  bool _active = true;
};
using TweenPtr = std::shared_ptr<Tween>;

class Tweens {
 public:
  // One axis of the position: &Vector3::x.
  TweenPtr Move(Transform& node, Space space, float Vector3::*axis, float end, float duration);
  // By the shortest way.
  TweenPtr Rotate(Transform& node, Space space, Vector3 endAngles, float duration);
  // Anything else. `begin` reads the start value and gives the function that sets the value for a rate: 0 at the start,
  // 1 at the end; some curves and loops go beyond.
  TweenPtr Start(Object& target, float duration, std::function<std::function<void(float)>()> begin);

  // All tweens of that target, in the order of their start.
  void Kill(const Object& target);

  // Player only.
  void Advance(double now);

 private:
  std::vector<TweenPtr> _tweens;
};

}  // namespace engine
