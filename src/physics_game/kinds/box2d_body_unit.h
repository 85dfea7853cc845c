// A unit that scripts move. They always hear of its moves, and can let it go on by itself with the speed of the last
// one.
#pragma once

#include "physics_game/box2d_body.h"

namespace physics_game {

class Box2DBodyUnit : public Box2DBody {
 public:
  static void Fields(auto& f) {
    Box2DBody::Fields(f);
    engine::List<&Box2DBodyUnit::moveImpulseFactor>(f);
  }

  FP moveImpulseFactor;  // share of the momentum that it keeps; 0 for none

  // With `asMove` the momentum is kept for `ApplyMoveImpulse`.
  bool MovePosition(float valX, float valY, bool ignoreCCD, bool asMove) override;
  // At the next step.
  void ApplyMoveImpulse() { _life.applyMoveImpluse = true; }

  void BeginAnew() override;
  void Step(FP stepTime) override;
  void OnPosChanging(FVector2 curPosition, FP curAngle) override;
  void OnPosChanged(FVector2 curPosition, FP curAngle) override;

 private:
  struct Life {
    FVector2 moveImpluse;
    bool applyMoveImpluse = false;
  };
  Life _life;
};

}  // namespace physics_game
