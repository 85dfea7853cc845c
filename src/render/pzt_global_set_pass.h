// Values that the pipeline gives to the shaders at the start of each frame, as others left them here.
#pragma once

#include "engine/graphics/matrix.h"
#include "engine/parts.h"

namespace render {

class PZTGlobalSetPass {
 public:
  // Of the scene that is cut into a grid: into its root's space, and its boundary.
  static engine::Matrix4x4& globalToGridMapLocal() { return Its()._globalToGridMapLocal; }
  static engine::Vector4& gridMapBoundary() { return Its()._gridMapBoundary; }

 private:
  static PZTGlobalSetPass& Its() { return engine::Part<PZTGlobalSetPass>(); }
  engine::Matrix4x4 _globalToGridMapLocal;
  engine::Vector4 _gridMapBoundary{1, 1, 1, 1};
};

}  // namespace render
