// Rays through the physics world: for scripts, for probes of bodies and for explosions. Results are values; a body in
// one stays readable whatever happens to it meanwhile.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

#include "physics/body.h"
#include "physics_game/fixture_points.h"

namespace physics_game {

struct RayCastHitResult {
  bool hit = false;
  FVector2 normal, point;
  std::shared_ptr<physics::Body> body;
};

struct RayCastMultipleResult {
  static constexpr int MaxCount = 15;
  int Count = 0;
  std::array<RayCastHitResult, MaxCount> Hits;

  auto begin() const { return Hits.begin(); }
  auto end() const { return Hits.begin() + Count; }
};

// Which fixtures a ray may hit; it passes through all others.
struct RayCastFilter {
  const physics::Body* ignorBody = nullptr;
  bool isOnlyDynamicBody = true;
  std::uint16_t maskBits = Bits(CollisionCategory::All);

  bool Accepts(const physics::Fixture& fixture) const;
};

class Box2DRayCastUtils {
 public:
  // Without a world nothing is hit.
  static RayCastHitResult RayCastAny(FVector2 from, FVector2 to, const RayCastFilter& filter);  // maybe not the nearest
  static RayCastHitResult RayCastClosest(FVector2 from, FVector2 to, const RayCastFilter& filter);
  // In the order in which the world reports them.
  static RayCastMultipleResult RayCastMultiple(FVector2 from, FVector2 to, const RayCastFilter& filter);
  static std::uint16_t TurnMasks(const std::vector<CollisionCategory>& masks);
};

}  // namespace physics_game
