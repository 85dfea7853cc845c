// Plays the animations of a flat, drawn skeleton. Nothing moves or is drawn: it holds its settings.
#pragma once

#include "engine/scene/component.h"

namespace engine {

class SkeletonAnimation : public Component {
 public:
  static void Fields(auto& f) { f("timeScale", &SkeletonAnimation::timeScale); }

  float timeScale = 1;
};

}  // namespace engine
