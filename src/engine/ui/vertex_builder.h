// What a user interface element draws: vertices and triangles in its local coordinates. Elements fill it, mesh effects
// change it, shaders of the game find their own values in the channels that the element leaves free.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "engine/graphics/image.h"
#include "engine/math.h"

namespace engine {

struct UiVertex {
  Vector3 position;
  Color32 color{255, 255, 255, 255};
  Vector4 uv0, uv1, uv2, uv3;
  Vector3 normal{0, 0, -1};
  Vector4 tangent{1, 0, 0, -1};

  friend bool operator==(const UiVertex&, const UiVertex&) = default;
};

class VertexBuilder {
 public:
  std::vector<UiVertex> vertices;
  std::vector<uint32_t> indices;  // three a triangle

  void Clear() {
    vertices.clear();
    indices.clear();
  }
  void AddTriangle(uint32_t a, uint32_t b, uint32_t c) { indices.insert(indices.end(), {a, b, c}); }
  // Corners in a row round the quad.
  void AddQuad(const std::array<UiVertex, 4>& corners) {
    const auto first = uint32_t(vertices.size());
    vertices.insert(vertices.end(), corners.begin(), corners.end());
    AddTriangle(first, first + 1, first + 2);
    AddTriangle(first + 2, first + 3, first);
  }

  // The triangles one by one, three vertices each, for effects that need vertices of their own; and back.
  std::vector<UiVertex> TriangleStream() const {
    std::vector<UiVertex> stream;
    stream.reserve(indices.size());
    for (const uint32_t index : indices) stream.push_back(vertices[index]);
    return stream;
  }
  void AddTriangleStream(std::span<const UiVertex> stream) {
    for (const UiVertex& vertex : stream) {
      indices.push_back(uint32_t(vertices.size()));
      vertices.push_back(vertex);
    }
  }
};

}  // namespace engine
