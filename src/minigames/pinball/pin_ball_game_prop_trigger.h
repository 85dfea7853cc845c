// A special piece of a pinball board: balls collect it, at once or when its hit points are gone, and its effects run.
#pragma once

#include <string>
#include <vector>

#include "engine/colliders/collider_2d.h"
#include "engine/graphics/renderer.h"
#include "engine/ui/text_mesh.h"
#include "minigames/pinball/sprite_request.h"
#include "minigames/pinball/stage_layout.h"

namespace minigames {

class PinBallGameBall;
class PinBallGameController;

class PinBallGamePropTrigger : public engine::Component {
 public:
  // Set by who makes it, before its first frame.
  engine::Ref<PinBallGameController> controller;
  int32_t propId = 0, propType = 0;
  int32_t hp = 0;
  float moveDistance = 0;  // each turn, in units of the field
  std::string deathFxId;
  std::vector<PropEffectData> effects;

  void SetupIcon(const std::string& iconName);
  void TakeDamage(int32_t damage, PinBallGameBall* triggerBall, int32_t scoreMultiplier = 1);

  bool HasHp() const { return _usesHp; }
  // The aim's line ends at props that change the shapes around them.
  bool BlocksTrajectory() const;

  void OnCreate() override;
  void OnStart() override { InitializeHpState(); }
  void OnFixedStep() override;
  void OnCollisionEnter2D(engine::Collider2D& other) override { ProcessBallHit(other); }
  void OnTriggerEnter2D(engine::Collider2D& other) override { ProcessBallHit(other); }

 protected:
  virtual void OnCollected() {}
  virtual void ApplyEffects(PinBallGameBall* triggerBall);

 private:
  void InitializeHpState();
  void UpdateHpDisplay();
  void ProcessBallHit(engine::Collider2D& other);
  void Collect(PinBallGameBall* triggerBall);

  SpriteRequest _sprite;
  int32_t _currentHp = 0, _lastScoreMultiplier = 1;
  bool _usesHp = false, _collected = false, _isStruck = false;
  int _lastHitBallInstanceId = 0;  // in this step
};

// Tells of the balls there are; the ball that it brings comes from its effects.
class PinBallGamePropPlusBall : public PinBallGamePropTrigger {
 protected:
  void OnCollected() override;
};

}  // namespace minigames
