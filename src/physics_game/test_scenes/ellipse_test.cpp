#include "physics_game/test_scenes/ellipse_test.h"

#include <algorithm>

#include "core/format.h"
#include "core/random_utils.h"
#include "engine/console.h"

namespace physics_game {

using core::Format;
using engine::Console;
using engine::Key;
using engine::LineRenderer;
using engine::Vector2;

void EllipseContactTest::OnStart() {
  TestScene::OnStart();
  if (!autoCreateOnStart) return;
  CreateEllipse({0, 5});
  CreateEllipse({3, 5}, 2, 1);
  CreateCircle({-3, 5});
  CreateBox({0, -5});
}

void EllipseContactTest::CreateTestScene() {
  CreateEllipse({0, 5});
  CreateCircle({-3, 3});
  CreateBox({3, 3});
  CreateEllipse({0, 8}, 1, 0.5f, 45);
  Console::Log("椭圆接触测试场景已创建");
}

void EllipseContactTest::Create(const char* kind, Vector2 position, float rotation,
                                const std::shared_ptr<FixturePoints>& fixture, engine::Color color) {
  const auto prepare = [&](Box2DBodyObstacle& made) {
    made.bodyType = physics::BodyType::DynamicBody;
    made.angularDrag = 0;
    made.hp = 10000;
    made.fixtures = {fixture};
    fixture->creationScale = made.GetTransform().localScale;
  };
  Box2DBody& body =
      AddBody<Box2DBodyObstacle>(kind + std::to_string(_bodies.size()), {position.x, position.y, 0}, rotation, prepare);
  _bodies.emplace_back(&body);
  if (enableVisualization) AddOutline(body, color, 0.05f);
}

void EllipseContactTest::CreateEllipse(Vector2 position, float semiMajor, float semiMinor, float rotation) {
  const auto fixture = MakeFixture(FixtureShapeType::Ellipse, CollisionCategory::Obstacle, 0.5f);
  fixture->ellipseSemiMajorAxis = semiMajor == 0 ? ellipseSemiMajorAxis : semiMajor;
  fixture->ellipseSemiMinorAxis = semiMinor == 0 ? ellipseSemiMinorAxis : semiMinor;
  Create("Ellipse_", position, rotation, fixture, {0, 1, 0, 1});
}

void EllipseContactTest::CreateCircle(Vector2 position) {
  const auto fixture = MakeFixture(FixtureShapeType::Circle, CollisionCategory::Obstacle, 0.5f);
  fixture->circleRadius = circleRadius;
  Create("Circle_", position, 0, fixture, {0, 0, 1, 1});
}

void EllipseContactTest::CreateBox(Vector2 position) {
  const auto fixture = MakeFixture(FixtureShapeType::Box, CollisionCategory::Obstacle, 0.5f);
  fixture->boxHalfWidth = boxHalfWidth;
  fixture->boxHalfHeight = boxHalfHeight;
  Create("Box_", position, 0, fixture, {1, 0, 0, 1});
}

void EllipseContactTest::OnFrame() {
  if (WentDown(Key::Space)) CreateTestScene();
  if (WentDown(Key::C)) {
    const float x = core::RandomUtils::GetRandom() * 10 - 5, y = core::RandomUtils::GetRandom() * 5 + 5;
    CreateEllipse({x, y});
  }
  if (!enableVisualization) return;
  for (LineRenderer* outline : Owner().GetComponentsInChildren<LineRenderer>())
    if (const auto* body = outline->Owner().GetComponent<Box2DBody>()) DrawOutline(*outline, *body);
}

void EllipseTest::OnStart() {
  TestScene::OnStart();
  if (autoCreateOnStart) CreateEllipse();
}

void EllipseTest::CreateEllipse() {
  const auto prepare = [this](Box2DBody& made) {
    made.mass = FP(density);
    made.angularDrag = 0;
    const auto fixture = MakeFixture(FixtureShapeType::Ellipse, CollisionCategory::Default, restitution);
    fixture->ellipseSemiMajorAxis = semiMajorAxis;
    fixture->ellipseSemiMinorAxis = semiMinorAxis;
    fixture->density = density;
    fixture->friction = friction;
    fixture->creationScale = made.GetTransform().localScale;
    made.fixtures = {fixture};
  };
  Box2DBody& ellipse = AddBody<Box2DBody>(Format("Ellipse_{0}", GetEllipseCount()), {}, 0, prepare);
  _ellipses.emplace_back(&ellipse);
  if (enableVisualization) _lineRenderers.emplace_back(&AddOutline(ellipse, ellipseColor, 0.1f));
  Console::Log(Format("已创建椭圆 {0}", GetEllipseCount()));
}

void EllipseTest::DeleteEllipse() {
  if (_ellipses.empty()) return;
  const engine::Ref<Box2DBody> newest = _ellipses.back();
  _ellipses.pop_back();
  if (newest) std::erase(_lineRenderers, newest->Owner().GetComponent<LineRenderer>());
  DestroyObject(newest);
  Console::Log("已删除椭圆");
}

void EllipseTest::ClearEllipses() {
  DestroyObjects(_ellipses);
  _lineRenderers.clear();
  Console::Log("已清除所有椭圆");
}

void EllipseTest::RecreateEllipses() {
  ClearEllipses();
  CreateEllipse();
}

void EllipseTest::OnFrame() {
  if (WentDown(Key::E)) CreateEllipse();
  if (WentDown(Key::D)) DeleteEllipse();
  if (WentDown(Key::C)) ClearEllipses();
  if (WentDown(Key::Space)) RecreateEllipses();
  if (WentDown(Key::V)) enableVisualization = !enableVisualization;
  for (size_t i = 0; i < std::min(_ellipses.size(), _lineRenderers.size()); ++i) {
    if (!_lineRenderers[i] || !_ellipses[i]) continue;
    _lineRenderers[i]->SetEnabled(enableVisualization);
    if (enableVisualization) DrawOutline(*_lineRenderers[i], *_ellipses[i]);
  }
}

void EllipseTest::DrawPanel() {
  Panel panel;
  panel.Label("椭圆测试控制");
  panel.Label(Format("椭圆数量: {0}", GetEllipseCount()));
  panel.Label(Format("可视化: {0}", enableVisualization ? "启用" : "禁用"));
  panel.Space();
  panel.Label("椭圆参数:");
  panel.Label(Format("半长轴: {0:F2}", semiMajorAxis));
  panel.Label(Format("半短轴: {0:F2}", semiMinorAxis));
  panel.Label(Format("旋转: {0:F1}°", rotation));
  panel.Space();
  for (const char* line : {"按键控制:", "E - 创建椭圆", "D - 删除椭圆", "C - 清除所有椭圆", "Space - 重新创建椭圆",
                           "V - 切换可视化"})
    panel.Label(line);
}

}  // namespace physics_game
