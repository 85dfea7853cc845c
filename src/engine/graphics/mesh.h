// Shapes made of points: as plain values that worker threads may build, and as assets that renderers share.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "engine/graphics/matrix.h"
#include "engine/scene/asset.h"

namespace engine {

enum class Topology { Triangles, Quads, Lines };

// A run of points that is drawn with a material of its own. Points that don't exist are left out, with their triangle.
struct SubMesh {
  std::vector<int> indices;
  Topology topology = Topology::Triangles;
  static void Fields(auto& f) { List<&SubMesh::indices, &SubMesh::topology>(f); }
};

// Up to four bones that move a point, by their place in the renderer's list, the heaviest first. A bone that isn't
// there leaves its share where the renderer stands.
struct BoneWeight {
  std::array<int, 4> bones{};
  std::array<float, 4> weights{};
  static void Fields(auto& f) { List<&BoneWeight::bones, &BoneWeight::weights>(f); }
};

// Takes a point of the mesh into the space that its bone had when they were tied.
struct BindPose : Matrix4x4 {
  BindPose(const Matrix4x4& matrix = {}) : Matrix4x4(matrix) {}
  static void Fields(auto& f) { List<&BindPose::m>(f); }
};

// Another form that a skinned mesh can be drawn towards: what each point and normal moves by.
struct BlendShape {
  std::string name;
  float fullWeight = 100;  // at which it is reached
  std::vector<Vector3> positions, normals;
  static void Fields(auto& f) {
    List<&BlendShape::name, &BlendShape::fullWeight, &BlendShape::positions, &BlendShape::normals>(f);
  }
};

// Lists that are shorter than `positions` count as missing: white, (0, 0).
struct Geometry {
  std::vector<Vector3> positions, normals;
  std::vector<Vector4> tangents;
  std::vector<Color> colors;
  std::vector<std::vector<Vector2>> uvs;  // several sets; the first one places the main texture
  std::vector<SubMesh> parts;
  // For skinned meshes.
  std::vector<BoneWeight> boneWeights;
  std::vector<BindPose> bindPoses;
  std::vector<BlendShape> blendShapes;
  static void Fields(auto& f) {
    List<&Geometry::positions, &Geometry::normals, &Geometry::tangents, &Geometry::colors, &Geometry::uvs,
         &Geometry::parts, &Geometry::boneWeights, &Geometry::bindPoses, &Geometry::blendShapes>(f);
  }

  // To the first part. Corners in order around the quad.
  void AddQuad(const Vector3 (&corners)[4], const Vector2 (&uv)[4], Color color);
  Bounds GetBounds() const { return Bounds::Around(positions); }
  // From the triangles; points that several share get the mean.
  void RecalculateNormals();
};

class Mesh : public AssetOf<Mesh> {
 public:
  static constexpr const char* KindName = "mesh";
  static void Fields(auto& f) { List<&Mesh::_shape>(f); }
  Mesh() = default;
  explicit Mesh(Geometry shape) : _shape(std::move(shape)) {}

  bool HoldsOthers() const override { return false; }

  const Geometry& Shape() const { return _shape; }
  // To change it. Ask anew after drawing.
  Geometry& Edit() {
    _bounds.reset();
    _boneBounds.reset();
    return _shape;
  }
  const Bounds& GetBounds() const;
  // Around the points that a bone moves; those that none moves come last, as bone number `bindPoses.size()`.
  const std::vector<std::pair<size_t, Bounds>>& BoneBounds() const;

 private:
  Geometry _shape;
  mutable std::optional<Bounds> _bounds;
  mutable std::optional<std::vector<std::pair<size_t, Bounds>>> _boneBounds;
};
extern template class AssetOf<Mesh>;

}  // namespace engine
