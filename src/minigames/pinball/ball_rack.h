// All balls of a pinball stage and their ways: from the rack through the funnel into the field, and from the floor back
// into the rack. For the board's controller, which decides when.
#pragma once

#include <vector>

#include "engine/scene/game_object.h"
#include "minigames/pinball/pin_ball_game_ball.h"

namespace minigames {

class PinBallRack {
 public:
  explicit PinBallRack(PinBallGameController& game) : _game(game) {}

  void SpawnBalls(const std::vector<BallLoadoutEntryData>& loadout, const BallData& byDefault);
  // Joins the others at the next turn.
  void AddBall(const BallData& data) { _pendingExtraBalls.push_back(data); }
  void Clear();

  // All into the rack, new ones too.
  void ParkBalls();
  // Fires them one after another, the first one now.
  void LaunchSequence(engine::Vector3 start, engine::Vector2 impulse);
  // A step of the shooting: fires the next, moves those on their way back, and ends the flight of those that left the
  // field, lie still or take too long.
  void Update(float seconds, bool isTimeOver);
  void BeginBallRecovery(PinBallGameBall* ball);

  // Stops all that moves, and lets it go on.
  void Freeze();
  void Thaw();

  int Count() const { return int(_balls.size()); }
  int CountOut() const;  // those that aren't back yet
  bool IsLaunching() const { return !_launch.queue.empty(); }
  float BallRadius() const { return _ballRadiusLocal; }  // in units of the field

 private:
  using Ball = engine::Ref<PinBallGameBall>;
  struct RecoveryBallState {
    Ball ball;
    size_t waypointIndex;
    engine::Vector2 localVelocity = {};
    bool pendingFinalize = false;
  };
  struct Launch {
    engine::Vector3 start;
    engine::Vector2 impulse;
    std::vector<Ball> queue;  // the last one goes next
    float wait = 0;
  };
  struct PausedBallState {
    Ball ball;
    engine::Vector2 velocity;
    float angularVelocity;
    engine::Rigidbody2D::BodyType bodyType;
    bool simulated;
  };

  engine::GameObject* Template() const;
  void CreateBall(const engine::GameObject& original, const BallData& data);
  void RefreshParkedBallDisplay();
  void FireDueBalls();
  void ReturnBall(PinBallGameBall& ball);
  bool IsRecoveringBall(const PinBallGameBall& ball) const;
  void UpdateRecoveringBalls(float seconds);
  void Advance(RecoveryBallState& state, float seconds) const;
  bool IsStalled(PinBallGameBall& ball, float seconds) const;

  PinBallGameController& _game;
  std::vector<Ball> _balls, _parkedBalls;
  std::vector<RecoveryBallState> _recoveringBalls;
  std::vector<PausedBallState> _pausedBallStates;
  std::vector<BallData> _pendingExtraBalls;
  Launch _launch;
  float _ballRadiusLocal = 0.16f;
};

}  // namespace minigames
