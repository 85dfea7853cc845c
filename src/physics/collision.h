// The narrow phase: where two shapes touch (a manifold in local coordinates),
// the same in world coordinates, and one collide routine for each pair of kinds.
// The contact classes call the routines every step, so none of them allocates.
#pragma once

#include <cstdint>

#include "physics/aabb.h"
#include "physics/fvector.h"
#include "physics/shapes.h"

namespace physics {

struct GJkProfile;

enum class ManifoldType : std::int32_t { Circles = 0, FaceA = 1, FaceB = 2 };

// Which vertex or face of each shape a point came from.
struct ContactFeature {
  enum FeatureType : std::uint8_t { Vertex = 0, Face = 1 };
  std::uint8_t IndexA = 0, IndexB = 0;
  std::uint8_t TypeA = Vertex, TypeB = Vertex;
};

// Points with equal keys are the same point in two steps.
struct ContactId {
  physics::ContactFeature ContactFeature;

  constexpr std::uint32_t Key() const {
    return std::uint32_t(ContactFeature.IndexA) | std::uint32_t(ContactFeature.IndexB) << 8 |
           std::uint32_t(ContactFeature.TypeA) << 16 | std::uint32_t(ContactFeature.TypeB) << 24;
  }
  constexpr void SetKey(std::uint32_t key) {
    ContactFeature = {std::uint8_t(key), std::uint8_t(key >> 8), std::uint8_t(key >> 16), std::uint8_t(key >> 24)};
  }
};

struct ManifoldPoint {
  // In B's frame, for a FaceB manifold in A's.
  FVector2 LocalPoint;
  // Kept by the contact solver from step to step.
  FP NormalImpulse, TangentImpulse;
  ContactId Id;
};

struct Manifold {
  FixedArray2<ManifoldPoint> Points;
  // The reference face's normal and a point on it; for Circles A's centre.
  FVector2 LocalNormal, LocalPoint;
  ManifoldType Type = ManifoldType::Circles;
  std::int32_t PointCount = 0;
};

struct WorldManifold {
  FVector2 Normal;  // from A to B
  FixedArray2<FVector2> Points;
  FixedArray2<FP> Separations;  // negative when the shapes overlap

  // Writes nothing for a manifold without points.
  void Initialize(const Manifold& manifold, const Transform& xfA, FP radiusA, const Transform& xfB, FP radiusB);
};

struct ClipVertex {
  FVector2 Vector;
  ContactId Id;
};

struct EllipseProjection {
  FP Min, Max;
  FVector2 ContactPoint;
};

// Each collide routine sets PointCount, and writes the rest only when the shapes
// touch; what it doesn't write keeps its former value.
namespace CollisionUtils {

void CollideCircles(Manifold& manifold, const CircleShape& circleA, const Transform& xfA, const CircleShape& circleB,
                    const Transform& xfB);
void CollidePolygonAndCircle(Manifold& manifold, const PolygonShape& polygonA, const Transform& xfA,
                             const CircleShape& circleB, const Transform& xfB);
void CollideEdgeAndCircle(Manifold& manifold, const EdgeShape& edgeA, const Transform& xfA, const CircleShape& circleB,
                          const Transform& xfB);
void CollideEdgeAndPolygon(Manifold& manifold, const EdgeShape& edgeA, const Transform& xfA,
                           const PolygonShape& polygonB, const Transform& xfB);
void CollidePolygons(Manifold& manifold, const PolygonShape& polygonA, const Transform& xfA,
                     const PolygonShape& polygonB, const Transform& xfB);

// The ellipse always comes first; a contact that has it second swaps shapes and
// transforms.
void CollideEllipses(Manifold& manifold, const EllipseShape& ellipseA, const Transform& xfA,
                     const EllipseShape& ellipseB, const Transform& xfB);
void CollideEllipseAndPolygon(Manifold& manifold, const EllipseShape& ellipseA, const Transform& xfA,
                              const PolygonShape& polygonB, const Transform& xfB);
void CollideEllipseAndCircle(Manifold& manifold, const EllipseShape& ellipseA, const Transform& xfA,
                             const CircleShape& circleB, const Transform& xfB);
void CollideEllipseAndEdge(Manifold& manifold, const EllipseShape& ellipseA, const Transform& xfA,
                           const EdgeShape& edgeB, const Transform& xfB);

FVector2 TransformPointToUnitCircle(const EllipseShape& ellipse, FVector2 point);
FVector2 TransformVectorFromUnitCircle(const EllipseShape& ellipse, FVector2 vector);
FixedArray2<FVector2> GetEllipseAxes(const Transform& xf);
EllipseProjection ComputeEllipseProjection(const EllipseShape& ellipse, const Transform& xf, FVector2 axis);

// Cuts the segment vIn at the line Dot(normal, x) = offset and returns how many
// points stay on the side behind it.
int ClipSegmentToLine(FixedArray2<ClipVertex>& vOut, const FixedArray2<ClipVertex>& vIn, FVector2 normal, FP offset,
                      int vertexIndexA);

// How far the shapes are apart, 0 when they overlap.
FP Gap(const Shape& shapeA, int indexA, const Shape& shapeB, int indexB, const Transform& xfA, const Transform& xfB,
       GJkProfile* profile = nullptr);
bool TestOverlap(const Shape& shapeA, int indexA, const Shape& shapeB, int indexB, const Transform& xfA,
                 const Transform& xfB, GJkProfile* profile = nullptr);

}  // namespace CollisionUtils

}  // namespace physics
