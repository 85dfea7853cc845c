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

// What every vertex has.
struct UiPoint {
  Vector3 position;
  Color32 color{255, 255, 255, 255};
  Vector2 uv;
};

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
  std::vector<uint32_t> indices;  // three a triangle

  const std::vector<UiPoint>& Points() const { return _points; }
  std::vector<UiVertex> Vertices() const {
    std::vector<UiVertex> all;
    for (size_t i = 0; i < _points.size(); ++i) all.push_back(At(i));
    return all;
  }

  void Clear() {
    _points.clear();
    _channels.clear();
    indices.clear();
  }
  void Add(const UiVertex& v) {
    const Channels own{{v.uv0.z, v.uv0.w}, v.uv1, v.uv2, v.uv3, v.normal, v.tangent};
    if (!_channels.empty() || own != Channels()) {
      _channels.resize(_points.size());
      _channels.push_back(own);
    }
    _points.push_back({v.position, v.color, {v.uv0.x, v.uv0.y}});
  }
  void AddTriangle(uint32_t a, uint32_t b, uint32_t c) { indices.insert(indices.end(), {a, b, c}); }
  // Corners in a row round the quad.
  void AddQuad(const std::array<UiVertex, 4>& corners) {
    for (const UiVertex& corner : corners) Add(corner);
    Join();
  }
  void AddQuad(const std::array<UiPoint, 4>& corners) {
    _points.insert(_points.end(), corners.begin(), corners.end());
    if (!_channels.empty()) _channels.resize(_points.size());
    Join();
  }
  // For so many more.
  void ReserveQuads(size_t count) {
    _points.reserve(_points.size() + 4 * count);
    indices.reserve(indices.size() + 6 * count);
  }

  // The triangles one by one, three vertices each, for effects that need vertices of their own; and back.
  std::vector<UiVertex> TriangleStream() const {
    std::vector<UiVertex> stream;
    stream.reserve(indices.size());
    for (const uint32_t index : indices) stream.push_back(At(index));
    return stream;
  }
  void AddTriangleStream(std::span<const UiVertex> stream) {
    for (const UiVertex& vertex : stream) {
      indices.push_back(uint32_t(_points.size()));
      Add(vertex);
    }
  }

 private:
  // Kept only where somebody fills them: a long text has millions of vertices.
  struct Channels {
    Vector2 uv0;  // its second half
    Vector4 uv1, uv2, uv3;
    Vector3 normal = UiVertex().normal;
    Vector4 tangent = UiVertex().tangent;
    friend bool operator==(const Channels&, const Channels&) = default;
  };
  UiVertex At(size_t i) const {
    const auto& [position, color, uv] = _points[i];
    const Channels own = _channels.empty() ? Channels() : _channels[i];
    return {position, color, {uv.x, uv.y, own.uv0.x, own.uv0.y}, own.uv1, own.uv2, own.uv3, own.normal, own.tangent};
  }
  // The last four points.
  void Join() {
    const auto first = uint32_t(_points.size()) - 4;
    AddTriangle(first, first + 1, first + 2);
    AddTriangle(first + 2, first + 3, first);
  }
  std::vector<UiPoint> _points;
  std::vector<Channels> _channels;
};

}  // namespace engine
