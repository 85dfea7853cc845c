#include "animation_fx_sound/animator/playable_player.h"

#include "engine/scene/game_object.h"

namespace animation_fx_sound {

using engine::AnimatorUpdateMode;

bool PlayablePlayer::BuildGraph() {
  if (graph) return false;
  originalAnimator = Owner().GetComponent<engine::Animator>();
  if (!originalAnimator) return false;
  originalAnimator->updateMode = animatePhysics ? AnimatorUpdateMode::AnimatePhysics : AnimatorUpdateMode::Normal;
  originalAnimator->cullingMode = cullingMode;
  graph = &engine::PlayableGraph::Create(Name());
  playable = &graph->Add<AnimatorPlayable>();
  graph->SetOutput("AnimationClip", *originalAnimator, *playable);
  graph->Play();
  return true;
}

void PlayablePlayer::DestroyGraph() {
  if (!graph) return;
  playable->onDone = {};
  playable->onPlayClip = {};
  graph->Destroy();
}

}  // namespace animation_fx_sound
