// What `PlayableAnimator` and `PlayableAnimation` have in common: the animator beside them, and the graph that feeds
// it.
#pragma once

#include "animation_fx_sound/animator/animator_playable.h"
#include "engine/animation/animator.h"

namespace animation_fx_sound {

class PlayablePlayer : public engine::Component {
 public:
  static void Fields(auto& f) {
    engine::List<&PlayablePlayer::playAutomatically, &PlayablePlayer::animatePhysics, &PlayablePlayer::cullingMode>(f);
  }

  bool playAutomatically = true;
  bool animatePhysics = false;  // moves in the fixed steps
  engine::AnimatorCullingMode cullingMode = engine::AnimatorCullingMode::CullUpdateTransforms;

  void OnShown() override { isNew = true; }

 protected:
  // True when the graph is new. Without an animator there is none.
  bool BuildGraph();
  void DestroyGraph();

  engine::Ref<engine::Animator> originalAnimator;
  engine::Ref<engine::PlayableGraph> graph;
  engine::Ref<AnimatorPlayable> playable;  // lives as long as the graph
  bool isNew = false;                      // shown, and hasn't begun yet
};

}  // namespace animation_fx_sound
