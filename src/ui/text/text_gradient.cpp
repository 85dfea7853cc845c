#include "ui/text/text_gradient.h"

#include <algorithm>

namespace ui {

using namespace engine;

void TextGradient::SetTopColor(Color32 color) {
  _topColor = color;
  Refresh();
}

void TextGradient::SetBottomColor(Color32 color) {
  _bottomColor = color;
  Refresh();
}

void TextGradient::ModifyMesh(VertexBuilder& vh) {
  std::vector<UiVertex> stream = vh.TriangleStream();
  ApplyGradient(stream, 0, stream.size());
  vh.Clear();
  vh.AddTriangleStream(stream);
}

void TextGradient::ApplyGradient(std::vector<UiVertex>& vertexList, size_t start, size_t end) const {
  if (vertexList.empty()) return;
  end = std::min(end, vertexList.size());
  float bottomY = vertexList[0].position.y, topY = bottomY;
  for (size_t i = start; i < end; ++i) {
    bottomY = std::min(bottomY, vertexList[i].position.y);
    topY = std::max(topY, vertexList[i].position.y);
  }
  for (size_t i = start; i < end; ++i) {
    const float above = vertexList[i].position.y - bottomY;
    const float t = topY > bottomY ? std::clamp(above / (topY - bottomY), 0.0f, 1.0f) : 0;
    const auto blend = [t](uint8_t bottom, uint8_t top) { return uint8_t(float(bottom) + float(top - bottom) * t); };
    vertexList[i].color = {blend(_bottomColor.r, _topColor.r), blend(_bottomColor.g, _topColor.g),
                           blend(_bottomColor.b, _topColor.b), blend(_bottomColor.a, _topColor.a)};
  }
}

}  // namespace ui
