#include "engine/graphics/mesh.h"

#include <algorithm>

namespace engine {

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

Bounds Geometry::GetBounds() const {
  if (positions.empty()) return {};
  Vector3 low = positions[0], high = low;
  for (const Vector3& p : positions) {
    low = {std::min(low.x, p.x), std::min(low.y, p.y), std::min(low.z, p.z)};
    high = {std::max(high.x, p.x), std::max(high.y, p.y), std::max(high.z, p.z)};
  }
  return Bounds::Between(low, high);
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

}  // namespace engine
