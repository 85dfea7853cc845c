#include "engine/graphics/mesh.h"

#include <algorithm>

namespace engine {

template class AssetOf<Mesh>;

void Geometry::AddQuad(const Vector3 (&corners)[4], const Vector2 (&uv)[4], Color color) {
  if (parts.empty()) parts.push_back({{}, Topology::Quads});
  if (uvs.empty()) uvs.emplace_back();
  const int first = int(positions.size());
  for (int i = 0; i < 4; ++i) {
    positions.push_back(corners[i]);
    uvs[0].push_back(uv[i]);
    colors.push_back(color);
  }
  const int triangles[] = {0, 1, 2, 2, 3, 0}, quad[] = {0, 1, 2, 3};
  SubMesh& part = parts[0];
  if (part.topology == Topology::Quads) for (const int i : quad) part.indices.push_back(first + i);
  else for (const int i : triangles) part.indices.push_back(first + i);
}

void Geometry::RecalculateNormals() {
  normals.assign(positions.size(), {});
  const auto known = [&](int i) { return i >= 0 && size_t(i) < positions.size(); };
  for (const SubMesh& part : parts) {
    const size_t corners = part.topology == Topology::Triangles ? 3 : part.topology == Topology::Quads ? 4 : 0;
    for (size_t i = 0; corners && i + corners <= part.indices.size(); i += corners) {
      const int* face = &part.indices[i];
      if (!std::all_of(face, face + corners, known)) continue;
      const Vector3 origin = positions[size_t(face[0])];
      const Vector3 normal = Cross(positions[size_t(face[1])] - origin, positions[size_t(face[2])] - origin);
      for (size_t j = 0; j < corners; ++j) normals[size_t(face[j])] = normals[size_t(face[j])] + normal;
    }
  }
  for (Vector3& normal : normals)
    if (const float length = normal.Length(); length > 0) normal = normal * (1 / length);
}

const Bounds& Mesh::GetBounds() const {
  if (!_bounds) _bounds = _shape.GetBounds();
  return *_bounds;
}

const std::vector<std::pair<size_t, Bounds>>& Mesh::BoneBounds() const {
  if (_boneBounds) return *_boneBounds;
  const size_t boneCount = _shape.bindPoses.size();
  std::vector<std::vector<Vector3>> reached(boneCount + 1);
  for (size_t i = 0; i < _shape.positions.size(); ++i) {
    const auto reach = [&](Vector3 point) {
      if (i >= _shape.boneWeights.size()) return reached[boneCount].push_back(point);
      const auto& [bones, weights] = _shape.boneWeights[i];
      for (size_t j = 0; j < bones.size(); ++j)
        if (weights[j] > 0 || j == 0) reached[std::min(size_t(bones[j]), boneCount)].push_back(point);
    };
    reach(_shape.positions[i]);
    for (const BlendShape& shape : _shape.blendShapes)
      if (i < shape.positions.size()) reach(_shape.positions[i] + shape.positions[i]);
  }
  _boneBounds.emplace();
  for (size_t bone = 0; bone <= boneCount; ++bone)
    if (!reached[bone].empty()) _boneBounds->emplace_back(bone, Bounds::Around(reached[bone]));
  return *_boneBounds;
}

}  // namespace engine
