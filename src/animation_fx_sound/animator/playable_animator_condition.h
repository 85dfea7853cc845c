// The live parameters of one character, and whether the conditions of a transition hold. All values are floats; a
// trigger is 1 until a transition that has asked for it begins.
#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "animation_fx_sound/animator/playable_animator_config.h"

namespace animation_fx_sound {

// Equal but for what calculating with floats costs.
bool IsAbout(float a, float b);

class PlayableAnimatorCondition {
 public:
  // Of two parameters with one name the first counts.
  void Initialize(const std::vector<PlayableAnimatorParameterConfig>& parameters);
  // Unknown ones are ignored.
  void SetParameterValue(std::string_view name, float value);

  bool ConditionJudge(const PlayableAnimatorConditionConfig& condition);
  // Takes back the triggers of a transition that may begin.
  bool CheckCondition(const PlayableAnimatorTransitionConfig& transition);
  // Whether the transition that may begin, by the last check, has taken any back.
  bool TookTrigger() const { return !_triggerFlags.empty(); }

 private:
  struct ConditionParameter {
    int32_t type;
    float value;
  };
  std::map<std::string, ConditionParameter, std::less<>> _parameters;
  std::vector<std::string> _triggerFlags;  // those that the current check has met
};

}  // namespace animation_fx_sound
