// A hanging chain or rope: a row of small bodies, jointed end to end, between two others that may come later. It hangs
// still until both are there. One bullet can cut it; what is cut off falls and is forgotten far below. Each connected
// piece, a run, is drawn as a line, by copies of the line renderer on the object's first child.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "engine/graphics/renderer.h"
#include "physics_game/box2d_body.h"

namespace physics_game {

class Box2DBodyChain : public Box2DBody {
 public:
  static void Fields(auto& f) {
    Box2DBody::Fields(f);
    engine::List<&Box2DBodyChain::segmentCount, &Box2DBodyChain::segmentLength, &Box2DBodyChain::segmentWidth>(f);
    f("_segmentJointOffset", &Box2DBodyChain::segmentJointOffset);
    engine::List<&Box2DBodyChain::headJointTargetID, &Box2DBodyChain::railJointTargetID, &Box2DBodyChain::railOffset>(
        f);
  }

  std::int32_t segmentCount = 12;
  FP segmentLength = FP(0.3f);  // from joint to joint
  FP segmentWidth = FP(0.1f);
  FP segmentJointOffset = FP(0.1f);  // how far a segment reaches beyond its joints
  // Whom the first segment hangs from and whom the last one holds; 0 for nobody.
  std::int32_t headJointTargetID = 0, railJointTargetID = 0;
  FVector2 railOffset{0, 6};  // from the object to the last joint; the chain is laid out that way

  void OnCreate() override;
  void OnStart() override { InitializeLineRenderers(); }
  void OnCopy(engine::Traces& traces) const override;
  void OnFrame() override { UpdateChainVisualization(); }
  void OnDestroy() override;
  void Step(FP stepTime) override;
  void BeginAnew() override;
  void InitializeBody(physics::World& world) override;
  bool CheckWaiting() const override { return !_life.headLinked || !_life.railLinked; }
  bool TryPrepareWaiting() override { return TryCreateLinks(); }
  void HandleCollisionEnter(Box2DBody* other, physics::Contact& contact, const Box2DCollisionInfo& info) override;

  bool IsChainCreated() const { return _life.chainCreated; }
  void ClearChain();

 private:
  using Segment = std::shared_ptr<physics::Body>;

  void CreateChain(physics::World& world);
  bool TryCreateLinks();
  bool CheckCreateLink(std::int32_t targetID, bool isHead, physics::Body& segment, FVector2 pos);
  void ClearWaitDelBodies();
  void UpdateContinuousSegments(std::int32_t delIndex);
  void ClearUnableSegments();

  void InitializeLineRenderers();
  void HideLineRenderers();
  void ClearLineRenderers();
  void UpdateChainVisualization();

  struct Life {
    bool chainCreated = false;
    bool headLinked = false, railLinked = false;
    FVector2 startPosition;
    std::vector<Segment> waitToDel;                        // hit by a bullet
    std::vector<std::vector<Segment>> continuousSegments;  // the runs; together they are `bodies`
  };
  Life _life;
  std::vector<engine::Ref<engine::LineRenderer>> _lineRenderers;  // the object's own, and copies for further runs
};

}  // namespace physics_game
