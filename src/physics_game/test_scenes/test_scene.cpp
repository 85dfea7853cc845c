#include "physics_game/test_scenes/test_scene.h"

#include <cmath>
#include <numbers>

#include "engine/player.h"
#include "engine/ui/graphic.h"
#include "physics_game/test_scenes/balloon_test_scene.h"
#include "physics_game/test_scenes/chain_test_scene.h"
#include "physics_game/test_scenes/ellipse_test.h"
#include "physics_game/test_scenes/free_fly_test.h"
#include "physics_game/test_scenes/shape_trajectory_test.h"
#include "physics_game/test_scenes/test_manager.h"

namespace physics_game {

using engine::Assets;
using engine::Color;
using engine::GameObject;
using engine::Image;
using engine::LineRenderer;
using engine::Material;
using engine::Player;
using engine::Shader;
using engine::Sprite;
using engine::SpriteRenderer;
using engine::Texture;
using engine::Vector3;

void RegisterTestScenes() {
  using engine::ComponentType;
  ComponentType::Register<TestManager>("TestManager");
  ComponentType::Register<BalloonTestManager>("BalloonTestManager");
  ComponentType::Register<BalloonTestScene>("BalloonTestScene");
  ComponentType::Register<ChainTestScene>("ChainTestScene");
  ComponentType::Register<EllipseContactTest>("EllipseContactTest");
  ComponentType::Register<EllipseTest>("EllipseTest");
  ComponentType::Register<FreeFlyTest>("FreeFlyTest");
  ComponentType::Register<ShapeTrajectoryTest>("ShapeTrajectoryTest");
}

void TestScene::OnEnable() { Player::Current().rendering.Add({this, &TestScene::DrawPanel}); }
void TestScene::OnDisable() { Player::Current().rendering.Remove({this, &TestScene::DrawPanel}); }

std::shared_ptr<FixturePoints> TestScene::MakeFixture(FixtureShapeType shape, CollisionCategory category,
                                                      float restitution) {
  auto fixture = std::make_shared<FixturePoints>();
  fixture->shapeType = shape;
  fixture->category = category;
  fixture->restitution = restitution;
  return fixture;
}

Sprite& TestScene::RectanglePicture(float width, float height, Color color) {
  constexpr float pixelsPerUnit = 100;
  const Image image(int(std::ceil(width * pixelsPerUnit)), int(std::ceil(height * pixelsPerUnit)), ToColor32(color));
  return Assets::Create<Sprite>("rectangle", &Assets::Create<Texture>("rectangle", image),
                                engine::Rect{0, 0, float(image.width), float(image.height)});
}

Sprite& TestScene::DiscPicture(int side, int radius, Color color, float pixelsPerUnit) {
  Image image(side, side, {0, 0, 0, 0});
  const int middle = side / 2;
  for (int y = 0; y < side; ++y)
    for (int x = 0; x < side; ++x)
      if ((x - middle) * (x - middle) + (y - middle) * (y - middle) <= radius * radius)
        image.At(x, y) = ToColor32(color);
  return Assets::Create<Sprite>("disc", &Assets::Create<Texture>("disc", image),
                                engine::Rect{0, 0, float(side), float(side)}, engine::Vector2{0.5f, 0.5f},
                                pixelsPerUnit);
}

SpriteRenderer& TestScene::Show(GameObject& object, const Sprite& picture, int sortingOrder) {
  return object.AddComponent<SpriteRenderer>([&](SpriteRenderer& renderer) {
    renderer.sprite = &picture;
    renderer.sortingOrder = sortingOrder;
  });
}

LineRenderer& TestScene::AddOutline(Box2DBody& body, Color color, float width) {
  constexpr const char* name = "Sprites/Default";
  Shader* const shader = Shader::Find(name);
  auto* const there = body.Owner().GetComponent<LineRenderer>();
  LineRenderer& outline = there ? *there : body.Owner().AddComponent<LineRenderer>();
  outline.SetSharedMaterial(&Assets::Create<Material>("outline", shader ? shader : &Assets::Create<Shader>(name)));
  outline.startColor = outline.endColor = color;
  outline.startWidth = outline.endWidth = width;
  outline.sortingOrder = 10;
  outline.loop = true;
  DrawOutline(outline, body);
  return outline;
}

void TestScene::DrawOutline(LineRenderer& outline, const Box2DBody& body) {
  const FixturePoints* const config = body.GetFixturePoints();
  if (!config) return;
  const Vector3 middle = body.GetTransform().Position();
  outline.points.clear();
  if (config->shapeType == FixtureShapeType::Box) {
    const float w = config->boxHalfWidth, h = config->boxHalfHeight;
    for (const Vector3 corner : {Vector3{-w, -h, 0}, {w, -h, 0}, {w, h, 0}, {-w, h, 0}})
      outline.points.push_back(middle + corner);
    return;
  }
  const bool isCircle = config->shapeType == FixtureShapeType::Circle;
  const float a = isCircle ? config->circleRadius : config->ellipseSemiMajorAxis;
  const float b = isCircle ? config->circleRadius : config->ellipseSemiMinorAxis;
  const float turn = isCircle ? 0 : body.GetTransform().EulerAngles().z * 0.017453292f;
  constexpr int corners = 32;
  for (int i = 0; i < corners; ++i) {
    const float angle = float(i) * 2 * std::numbers::pi_v<float> / corners;
    const float x = a * std::cos(angle), y = b * std::sin(angle);
    outline.points.push_back(middle + Vector3{std::cos(turn) * x - std::sin(turn) * y,
                                              std::sin(turn) * x + std::cos(turn) * y, 0});
  }
}

}  // namespace physics_game
