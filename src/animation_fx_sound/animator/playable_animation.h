// Plays one clip at a time on the model beside it: the one set in its prefab, or any resource. No states, no
// configuration.
#pragma once

#include <string>
#include <vector>

#include "animation_fx_sound/animator/playable_player.h"

namespace animation_fx_sound {

class PlayableAnimation : public PlayablePlayer {
 public:
  static void Fields(auto& f) {
    PlayablePlayer::Fields(f);
    engine::List<&PlayableAnimation::clip>(f);
  }

  engine::Ref<engine::AnimationClip> clip;

  void Play() { Play(clip); }
  // Loads it the first time.
  void Play(const std::string& path);
  // With a path, the clip's resource is given back by a `Stop` with `cleanup`.
  void Play(const engine::Ref<engine::AnimationClip>& played, const std::string& path = {});
  void Stop(bool cleanup = false);

  void OnCreate() override { Initialize(); }
  void OnEnable() override;
  void OnDisable() override;
  void OnDestroy() override;

 private:
  struct ClipInfo {
    std::string path, name;
    engine::Ref<engine::AnimationClip> clip;
  };

  bool Initialize();
  void PlayAutomatically();
  void Play(ClipInfo& info);

  std::vector<ClipInfo> _clips;
  std::string _pathToCome;  // of the clip that plays as soon as it is loaded
};

}  // namespace animation_fx_sound
