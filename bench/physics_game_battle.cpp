// The cost of a step with 200 bodies that are all awake, and of an explosion among them.
#include <benchmark/benchmark.h>
#include <filesystem>
#include <memory>

#include "engine/player.h"
#include "engine/scene/game_object.h"
#include "physics_game/box2d_manager.h"
#include "physics_game/kinds/box2d_body_obstacle.h"

namespace {

using namespace physics_game;

struct Battle {
  engine::Player player{{std::filesystem::temp_directory_path() / "bench_battle"}};
  Box2DBodyObstacle* bomb = nullptr;

  Battle() {
    Box2DManager::Instance().Init();
    Add<Box2DBody>({0, -1}, 500, physics::BodyType::StaticBody).objType = OBJ_TYPE::Land;
    for (int i = 0; i < 200; ++i)
      bomb = &Add<Box2DBodyObstacle>({float(i % 50) * 1.5f, 1 + float(i / 50) * 1.5f}, 0.5f);
    bomb->enableBoom = true;
  }
  template <class T>
  static T& Add(engine::Vector2 place, float halfWidth, physics::BodyType type = physics::BodyType::DynamicBody) {
    engine::GameObject& object = engine::GameObject::Create("body");
    object.GetTransform().SetPosition({place.x, place.y, 0});
    T& body = object.AddComponent<T>();
    body.bodyType = type;
    body.fixtures = {std::make_shared<FixturePoints>()};
    body.fixtures[0]->shapeType = FixtureShapeType::Box;
    body.fixtures[0]->boxHalfWidth = halfWidth;
    Box2DManager::Instance().RegisterBody(&body);
    return body;
  }
};

void Step(benchmark::State& run) {
  Battle battle;
  for (auto _ : run) {
    for (const auto& body : Box2DManager::Instance().GetRegisteredBodies()) body->GetBody()->SetIsAwake(true);
    Box2DManager::Instance().Step(1.0f / 60);
  }
}
BENCHMARK(Step)->Unit(benchmark::kMicrosecond);

void Explosion(benchmark::State& run) {
  Battle battle;
  for (auto _ : run) battle.bomb->Boom();
}
BENCHMARK(Explosion)->Unit(benchmark::kMicrosecond);

}  // namespace
