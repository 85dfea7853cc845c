// Shapes made of points: as plain values that worker threads may build, and as assets that renderers share.
#pragma once

#include <optional>
#include <vector>

#include "engine/graphics/matrix.h"
#include "engine/scene/asset.h"

namespace engine {

enum class Topology { Triangles, Quads, Lines };

// A run of points that is drawn with a material of its own. Points that don't exist are left out, with their triangle.
struct SubMesh {
  std::vector<int> indices;
  Topology topology = Topology::Triangles;
  static void Fields(auto& f) { f("indices", &SubMesh::indices); f("topology", &SubMesh::topology); }
};

// Lists that are shorter than `positions` count as missing: white, (0, 0).
struct Geometry {
  std::vector<Vector3> positions, normals;
  std::vector<Vector4> tangents;
  std::vector<Color> colors;
  std::vector<std::vector<Vector2>> uvs;  // several sets; the first one places the main texture
  std::vector<SubMesh> parts;
  static void Fields(auto& f) {
    f("positions", &Geometry::positions);
    f("normals", &Geometry::normals);
    f("tangents", &Geometry::tangents);
    f("colors", &Geometry::colors);
    f("uvs", &Geometry::uvs);
    f("parts", &Geometry::parts);
  }

  // To the first part. Corners in order around the quad.
  void AddQuad(const Vector3 (&corners)[4], const Vector2 (&uv)[4], Color color);
  Bounds GetBounds() const;
  // From the triangles; points that several share get the mean.
  void RecalculateNormals();
};

class Mesh : public AssetOf<Mesh> {
 public:
  static constexpr const char* KindName = "mesh";
  static void Fields(auto& f) { f("shape", &Mesh::_shape); }
  Mesh() = default;
  explicit Mesh(Geometry shape) : _shape(std::move(shape)) {}

  bool HoldsOthers() const override { return false; }

  const Geometry& Shape() const { return _shape; }
  // To change it. Ask anew after drawing.
  Geometry& Edit() { _bounds.reset(); return _shape; }
  const Bounds& GetBounds() const;

 private:
  Geometry _shape;
  mutable std::optional<Bounds> _bounds;
};

}  // namespace engine
