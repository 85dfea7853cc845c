// Draws lines and squares over what its camera has drawn. Whoever debugs physics posts them; they stay until they are
// cleared. `Box2DDebugView` posts the whole physics world:
//
//   Box2DDebugDrawer::GetDrawer().Owner().AddComponent<Box2DDebugView>();
#pragma once

#include <memory>
#include <utility>
#include <vector>

#include "engine/graphics/graphics_fwd.h"
#include "engine/math.h"
#include "engine/scene/component.h"

namespace physics_game {

class Box2DDebugDrawer : public engine::Component {
 public:
  static constexpr const char* SceneCameraName = "GameSceneCamera";
  using Segment = std::pair<engine::Vector3, engine::Vector3>;
  struct Point {
    engine::Vector3 position;
    float size = 0;  // half of the square's side
    engine::Color color;
  };

  // The one of the loaded scenes, or a new one on the scene's camera, which is made when there is none.
  static Box2DDebugDrawer& GetDrawer();
  static Box2DDebugDrawer& CreateNewDrawer();

  // The list is shared: later changes show too.
  void PostLines(std::shared_ptr<const std::vector<Segment>> lines, engine::Color color);
  void PostPoint(const Point& point) { _points.push_back(point); }
  void ClearDrawData();

  void OnEnable() override;
  void OnDisable() override;

 private:
  void EndCameraRendering(engine::RenderContext& context, engine::Camera& camera);
  void RenderDebugLines(engine::RenderContext& context) const;
  static engine::Material& CreateLineMaterial();

  std::vector<std::pair<std::shared_ptr<const std::vector<Segment>>, engine::Color>> _lines;
  std::vector<Point> _points;
};

// Shows the fixtures of all bodies, and where they touch, anew in each frame.
class Box2DDebugView : public engine::Component {
 public:
  void OnLateFrame() override;
};

}  // namespace physics_game
