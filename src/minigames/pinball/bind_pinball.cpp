#include "minigames/bindings.h"
#include "minigames/pinball/pin_ball_game_controller.h"
#include "minigames/pinball/pin_ball_game_prop_trigger.h"
#include "minigames/pinball/pin_ball_game_shape.h"

namespace minigames {

void BindPinball(lua::Registry& r) {
  r.cls<PropEffectData>("PropEffectData").ctor<>();
  using Game = PinBallGameController;
  r.cls<Game, engine::Component>()
      .members<&Game::onHit, &Game::onCollision, &Game::onKill, &Game::onPropHit, &Game::onPropCollected,
               &Game::onBallLost, &Game::onBallFired, &Game::onRoundEnd, &Game::onGameOver, &Game::onWaveCleared,
               &Game::onAllCleared>()
      .members<&Game::SetStageParams, &Game::SetInitialBallLoadout, &Game::LoadLayout, &Game::BeginStage,
               &Game::ResetStage, &Game::PauseGame, &Game::ResumeGame, &Game::RequestFinishAfterRoundEnd,
               &Game::IsNextRoundDanger, &Game::AddBall, &Game::OnBallCollision, &Game::OnBallHitShape,
               &Game::OnBallHitRecoveryBoundary, &Game::IsBoundaryCollider, &Game::IsBallRecoveryCollider,
               &Game::LogBoundaryHit, &Game::PlayDeathFx, &Game::RemoveProp, &Game::ApplySortingToRenderer,
               &Game::SetSortingOrderBase, &Game::SetupRTInput, &Game::SetupUICameraMode, &Game::SetupOverlayMode>()
      .fn<&Game::ApplyPropEffects>("ApplyPropEffects", nullptr)
      .fn<&Game::OnPropHit>("OnPropHit", 1)
      .fn<&Game::OnPropCollected>("OnPropCollected", 1)
      .prop<&Game::BallCount>("BallCount")
      .prop<&Game::SortingOrder>("SortingOrder");
}

}  // namespace minigames
