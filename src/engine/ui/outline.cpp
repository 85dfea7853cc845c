#include "engine/ui/outline.h"

#include "engine/scene/game_object.h"

namespace engine {

void Outline::OnFieldsChanged() {
  if (Graphic* element = Owner().GetComponent<Graphic>()) element->SetVerticesDirty();
}

void Outline::SetEffectColor(const Color& color) {
  _effectColor = color;
  OnFieldsChanged();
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
