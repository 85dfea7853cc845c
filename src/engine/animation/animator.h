// Shows one of several states, each with a clip: for characters and screens that know their states by name.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/animation/clip.h"
#include "engine/scene/component.h"

namespace engine {

struct AnimatorState {
  std::string name;
  Ref<AnimationClip> clip;
  static void Fields(auto& f) { f("name", &AnimatorState::name); f("clip", &AnimatorState::clip); }
};

// While it is enabled it goes on by itself, with scaled time.
class Animator : public Component {
 public:
  static void Fields(auto& f) { f("states", &Animator::states); }

  std::vector<AnimatorState> states;  // the first one is shown until another is asked for

  // From that share of its length, at the next step. False when there is no such state.
  bool Play(std::string_view state, float normalizedTime = 0);
  // Goes on by that time, back when it is negative, and applies the state to the scene.
  void Update(float seconds);
  // How often the state has run through: 0 at its start, 1 at its end, more in loops and behind the end.
  float NormalizedTime() const { return _normalizedTime; }

  void OnAnimate() override;

 private:
  size_t _state = 0;
  float _normalizedTime = 0;
};

}  // namespace engine
