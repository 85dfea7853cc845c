#include "engine/ui/outline.h"

namespace engine {

void Outline::SetEffectColor(const Color& color) {
  _effectColor = color;
  Refresh();
}

void Outline::ModifyMesh(VertexBuilder& mesh) {
  const std::vector<UiVertex> shown = mesh.TriangleStream();
  const Color32 color = ToColor32(_effectColor);
  mesh.Clear();
  for (const Vector2 side : {Vector2{1, 1}, {1, -1}, {-1, 1}, {-1, -1}}) {
    std::vector<UiVertex> copy = shown;
    for (UiVertex& vertex : copy) {
      vertex.position = vertex.position + Vector3{side.x * _effectDistance.x, side.y * _effectDistance.y, 0};
      vertex.color = {color.r, color.g, color.b, uint8_t(color.a * vertex.color.a / 255)};
    }
    mesh.AddTriangleStream(copy);
  }
  mesh.AddTriangleStream(shown);
}

}  // namespace engine
