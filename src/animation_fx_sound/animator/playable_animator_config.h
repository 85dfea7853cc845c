// The files that tell how characters are animated: states with their clips, transitions, parameters. People and tools
// write them as JSON by these very names. A state's hash is any number but 0, the same in all files of a game.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "engine/scene/code_names.h"

namespace animation_fx_sound {

struct PlayableAnimatorStateConfig {
  int32_t hashId = 0;
  std::string name;
  std::string assetsPath;  // of its clip
  int32_t priority = 0;    // it replaces one with the same hash and a priority that is no greater

  static void Fields(auto& f) {
    engine::List<&PlayableAnimatorStateConfig::hashId, &PlayableAnimatorStateConfig::name,
                 &PlayableAnimatorStateConfig::assetsPath, &PlayableAnimatorStateConfig::priority>(f);
  }
};

struct PlayableAnimatorConditionConfig {
  std::string parameter;
  int32_t mode = 0;  // 1 set, 2 clear, 3 less, 4 greater, 6 equal, 7 not equal
  float threshold = 0;

  static void Fields(auto& f) {
    engine::List<&PlayableAnimatorConditionConfig::parameter, &PlayableAnimatorConditionConfig::mode,
                 &PlayableAnimatorConditionConfig::threshold>(f);
  }
};

struct PlayableAnimatorTransitionConfig {
  int32_t fromHash = 0;  // 0 = any state
  int32_t toHash = 0;
  float exitTime = 0;    // share of the current state at which it begins; from any state it begins at once
  float duration = 0;    // of the cross-fade, in seconds
  float offset = 0;      // share of the next state at which that begins
  bool isAuto = false;   // needs no condition
  std::vector<PlayableAnimatorConditionConfig> conditions;

  static void Fields(auto& f) {
    engine::List<&PlayableAnimatorTransitionConfig::fromHash, &PlayableAnimatorTransitionConfig::toHash,
                 &PlayableAnimatorTransitionConfig::exitTime, &PlayableAnimatorTransitionConfig::duration,
                 &PlayableAnimatorTransitionConfig::offset>(f);
    f("auto", &PlayableAnimatorTransitionConfig::isAuto);
    engine::List<&PlayableAnimatorTransitionConfig::conditions>(f);
  }
};

struct PlayableAnimatorParameterConfig {
  static constexpr int32_t Trigger = 9;

  std::string name;
  int32_t type = 0;
  float defaultValue = 0;

  static void Fields(auto& f) {
    engine::List<&PlayableAnimatorParameterConfig::name, &PlayableAnimatorParameterConfig::type,
                 &PlayableAnimatorParameterConfig::defaultValue>(f);
  }
};

// The base configuration, the states of each sex, and what a character has of its own.
struct PlayableAnimatorConfig {
  bool cover = false;  // replaces the base lists instead of being merged over them
  std::string name;
  int32_t entryHashId = 0;
  std::vector<PlayableAnimatorStateConfig> states;
  std::vector<PlayableAnimatorTransitionConfig> transitions;
  std::vector<PlayableAnimatorParameterConfig> parameters;

  static void Fields(auto& f) {
    engine::List<&PlayableAnimatorConfig::cover, &PlayableAnimatorConfig::name, &PlayableAnimatorConfig::entryHashId,
                 &PlayableAnimatorConfig::states, &PlayableAnimatorConfig::transitions,
                 &PlayableAnimatorConfig::parameters>(f);
  }
};

}  // namespace animation_fx_sound
