// A component that moves its object and the object's body along a path of its own, without forces: base of the anchors
// that turn and that slide. Scripts register it with `Box2DManager`, which steps it after all bodies.
#pragma once

#include "engine/scene/component.h"
#include "physics_game/box2d_body.h"
#include "physics_game/content_values.h"

namespace physics_game {

class Box2DAnchor : public engine::Component {
 public:
  static void Fields(auto& f) {
    engine::List<&Box2DAnchor::anchorPoint, &Box2DAnchor::useLocalAnchor, &Box2DAnchor::localAnchorOffset,
                 &Box2DAnchor::movementSmoothing>(f);
  }

  // Either a place in the world or an offset from where the object stood when it was registered.
  FVector2 anchorPoint;
  bool useLocalAnchor = false;
  FVector2 localAnchorOffset;
  FP movementSmoothing = FP(0.8f);  // share of the way left that a sixtieth of a second covers, 0 to 1

  // An object without a body switches the anchor off.
  void OnCreate() override;
  // At each registration.
  virtual void Initialize() = 0;
  // After its end: the next one doesn't go on with the last command.
  virtual void Rest() {}
  virtual void Step(FP stepTime) = 0;

  void OnPooled() override;

  void SetAnchorPoint(FP x, FP y);
  void SetLocalAnchorOffset(FP x, FP y);
  void SetMovementSmoothing(FP smoothing) { movementSmoothing = physics::FMath::Clamp01(smoothing); }
  float GetMovementSmoothing() const { return movementSmoothing.AsFloat(); }
  virtual void CalculateWorldAnchorPoint();

 protected:
  static constexpr FP Tolerance = FP(0.01f);  // for places, angles and speeds alike

  FVector2 ObjectPosition() const;
  // One that nobody else has moved meanwhile still knows where it began.
  void TakeInitialPosition();
  bool WasMovedByOthers() const;
  // False while the world steps: nothing has moved then, and the anchor's next step makes up for it.
  bool MoveObject(FVector2 place);
  // The share of the way left that a step covers.
  FP SmoothingOver(FP stepTime) const;

  engine::Ref<Box2DBody> targetBody;
  FVector2 initialPosition, worldAnchorPoint;
  bool isInitialized = false;
  FVector2 lastPosition;  // where the object was put last

 private:
  ContentValues<FVector2, FVector2, bool> _content;
};

}  // namespace physics_game
