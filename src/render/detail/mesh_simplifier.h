// Makes a shape of fewer triangles out of another one: the errors that are seen least come first. Points that stay keep
// all that belongs to them.
#pragma once

#include <limits>

#include "engine/graphics/mesh.h"

namespace render {

// The simplifier keeps to the seams of textures and colours by itself, and links points only where they coincide: the
// options that ask for less make no difference.
struct LODSimplificationOptions {
  bool preserveBorderEdges = false;
  bool preserveUVSeamEdges = false;
  bool preserveUVFoldoverEdges = false;
  bool preserveSurfaceCurvature = false;
  bool enableSmartLink = true;  // points that differ in nothing but their normals may become one
  double vertexLinkDistance = std::numeric_limits<double>::denorm_min();
  int maxIterationCount = 100;
  double agressiveness = 7;  // how much error each further pass allows
  bool manualUVComponentCount = false;
  int uvComponentCount = 2;
};

// `quality` is the share of triangles that stays, of each part. One that would vanish stays whole.
engine::Geometry Simplify(const engine::Geometry& source, float quality, const LODSimplificationOptions& options = {});

// Triangles and points in the order that a graphics chip draws fastest.
void Optimize(engine::Geometry& shape);

}  // namespace render
