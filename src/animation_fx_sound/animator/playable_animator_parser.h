// One configuration, merged over the base that all characters share, ready for look-ups. All characters of a kind share
// it.
#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "animation_fx_sound/animator/playable_animator_condition.h"
#include "animation_fx_sound/animator/playable_animator_config.h"

namespace animation_fx_sound {

class PlayableAnimatorParser {
 public:
  // `baseStates` is the base of the character's sex.
  void Parse(const PlayableAnimatorConfig& config, const PlayableAnimatorConfig& base,
             const PlayableAnimatorConfig& baseStates);

  const std::string& GetConfigKey() const { return _configKey; }
  int32_t GetEntryHash() const { return _entryHashId; }  // 0 = none
  const std::vector<PlayableAnimatorParameterConfig>& GetParameters() const { return _parameters; }

  // Null for an unknown one.
  const PlayableAnimatorStateConfig* GetState(int32_t stateHash) const;
  int32_t GetStateHash(std::string_view stateName) const;  // 0 for an unknown one
  // Empty for an unknown one.
  std::string GetStateName(int32_t stateHash) const;
  std::string GetStatePath(int32_t stateHash) const;
  std::string GetStatePath(std::string_view stateName) const { return GetStatePath(GetStateHash(stateName)); }

  // The first transition out of the state that may begin now, or null; its triggers are taken back. To the state that
  // plays only a trigger leads: a value would begin it anew without end.
  const PlayableAnimatorTransitionConfig* GetReadyTransition(int32_t stateHash, PlayableAnimatorCondition& condition,
                                                             int32_t playingHash = 0) const;

 private:
  void AddState(const PlayableAnimatorStateConfig& state);

  std::string _configKey;
  int32_t _entryHashId = 0;
  std::map<int32_t, std::vector<PlayableAnimatorTransitionConfig>> _animatorTransitions;  // by source; the first counts
  std::map<int32_t, PlayableAnimatorStateConfig> _animatorStates;
  std::vector<PlayableAnimatorParameterConfig> _parameters;
  std::map<std::string, int32_t, std::less<>> _nameToHash;
};

}  // namespace animation_fx_sound
