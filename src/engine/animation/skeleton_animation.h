// Plays the animations of a flat, drawn skeleton. Nothing moves or is drawn: it holds its settings, and what was asked
// of its tracks.
#pragma once

#include <map>
#include <string>

#include "engine/scene/component.h"

namespace engine {

class SkeletonAnimation : public Component {
 public:
  static void Fields(auto& f) { List<&SkeletonAnimation::timeScale>(f); }

  struct Track {
    std::string animation;
    bool loop = false;
    friend bool operator==(const Track&, const Track&) = default;
  };

  float timeScale = 1;
  std::map<int, Track> tracks;  // by number; those that play nothing aren't there

  // From its beginning, in place of what played there.
  void SetAnimation(int track, std::string animation, bool loop) { tracks[track] = {std::move(animation), loop}; }
  void ClearTrack(int track) { tracks.erase(track); }
};

}  // namespace engine
