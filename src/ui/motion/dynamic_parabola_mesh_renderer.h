// Draws a row of dots that the scripts place, such as the way of a shot. They grow or shrink along the row.
#pragma once

#include <vector>

#include "engine/graphics/renderer.h"

namespace ui {

class DynamicParabolaMeshRenderer : public engine::Component {
 public:
  static void Fields(auto& f) {
    engine::List<&DynamicParabolaMeshRenderer::startWidth, &DynamicParabolaMeshRenderer::endWidth,
                 &DynamicParabolaMeshRenderer::material>(f);
  }
  static void Copied(auto& f) {
    engine::List<&DynamicParabolaMeshRenderer::_points, &DynamicParabolaMeshRenderer::_pointCount>(f);
  }

  float startWidth = 0.18f, endWidth = 0.1f;
  engine::Ref<engine::Material> material;  // read when the component is created

  // -1 as long as it was never set. Another count puts all points to (0, 0, 0).
  int pointCount() const { return _pointCount; }
  void SetPointCount(int count);
  // Below the object. Throws when there is no such point.
  void SetPoint(int index, engine::Vector3 point);
  // Until then the row looks as before.
  void UpdateMesh();
  void SetColor(const engine::Color& color);

  void OnCreate() override;
  void OnDestroy() override;

 private:
  std::vector<engine::Vector3> _points;
  int _pointCount = -1;
  engine::Ref<engine::Mesh> _mesh;
  engine::Ref<engine::MeshRenderer> _renderer;
};

}  // namespace ui
