// Draws what its object shows four times more, behind it and moved aside, in one colour.
#pragma once

#include "engine/ui/graphic.h"

namespace engine {

class Outline : public MeshEffect {
 public:
  static void Fields(auto& f) { List<&Outline::_effectColor, &Outline::_effectDistance>(f); }

  const Color& EffectColor() const { return _effectColor; }
  void SetEffectColor(const Color& color);

  // Fades with the vertices.
  void ModifyMesh(VertexBuilder& mesh) override;

 private:
  Color _effectColor{0, 0, 0, 0.5f};
  Vector2 _effectDistance{1, -1};
};

}  // namespace engine
