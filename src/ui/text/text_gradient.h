// Colours whatever its object shows from one colour at the top to another one at the bottom.
#pragma once

#include <cstddef>
#include <vector>

#include "engine/ui/graphic.h"

namespace ui {

class TextGradient : public engine::MeshEffect {
 public:
  static void Fields(auto& f) { engine::List<&TextGradient::_topColor, &TextGradient::_bottomColor>(f); }

  engine::Color32 topColor() const { return _topColor; }
  void SetTopColor(engine::Color32 color);
  engine::Color32 bottomColor() const { return _bottomColor; }
  void SetBottomColor(engine::Color32 color);

  void ModifyMesh(engine::VertexBuilder& vh) override;
  // The vertices from `start` up to `end`. What lies at one height gets one colour.
  void ApplyGradient(std::vector<engine::UiVertex>& vertexList, size_t start, size_t end) const;

 private:
  engine::Color32 _topColor{255, 255, 255, 255}, _bottomColor{0, 0, 0, 255};
};

}  // namespace ui
