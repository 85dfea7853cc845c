#include "physics_game/test_scenes/balloon_test_scene.h"

#include <cmath>

#include "core/format.h"
#include "engine/console.h"
#include "engine/player.h"

namespace physics_game {

using core::Format;
using engine::Console;
using engine::Ref;

void BalloonTestScene::OnStart() {
  TestScene::OnStart();
  for (auto* balloon : Owner().GetComponentsInChildren<Box2DBodyBalloon>(true)) _balloons.emplace_back(balloon);
  for (auto* obstacle : Owner().GetComponentsInChildren<Box2DBodyObstacle>(true))
    if (obstacle->GetKind() != Box2DBody::Kind::Balloon) _obstacles.emplace_back(obstacle);
  if (!autoCreateOnStart) return;
  CreateObstacle();
  CreateBalloon();
  if (createJoint) CreateJoint();
}

void BalloonTestScene::CreateObstacle() {
  const engine::Vector2 at = obstaclePosition;
  const auto prepare = [this](Box2DBodyObstacle& body) {
    body.bodyType = physics::BodyType::DynamicBody;
    body.mass = FP(obstacleMass);
    body.hp = 1000;
    body.fixtures = {MakeFixture(FixtureShapeType::Box, CollisionCategory::Obstacle, 0)};
    body.fixtures[0]->boxHalfWidth = obstacleWidth / 2;
    body.fixtures[0]->boxHalfHeight = obstacleHeight / 2;
  };
  auto& obstacle =
      AddBody<Box2DBodyObstacle>(Format("Obstacle_({0:F2}, {1:F2})", at.x, at.y), {at.x, at.y, 0}, 0, prepare);
  _obstacles.emplace_back(&obstacle);
  Show(obstacle.Owner(), RectanglePicture(obstacleWidth, obstacleHeight, obstacleColor), 5);
  Console::Log("已创建障碍物: " + obstacle.Name());
}

void BalloonTestScene::CreateBalloon() {
  const auto prepare = [this](Box2DBodyBalloon& body) {
    body.bodyType = physics::BodyType::DynamicBody;
    body.mass = FP(balloonMass);
    body.hp = 100;
    body.fixtures = {MakeFixture(FixtureShapeType::Circle, CollisionCategory::Obstacle, 0)};
    body.fixtures[0]->circleRadius = balloonRadius;
  };
  auto& balloon = AddBody<Box2DBodyBalloon>(Format("Balloon_{0}", GetBalloonCount()), {}, 0, prepare);
  _balloons.emplace_back(&balloon);
  const int side = int(std::ceil(balloonRadius * 200));
  Show(balloon.Owner(), DiscPicture(side, side / 2, balloonColor, 200), 10);
  Console::Log("已创建气球");
}

void BalloonTestScene::CreateJoint() {
  if (_balloons.empty() || _obstacles.empty()) return Console::Warning("无法创建关节：气球或障碍物数量不足");
  if (!_balloons.front() || !_obstacles.front() || !Box2DManager::Instance().GetWorld())
    return Console::Error("创建关节失败：组件或世界为空");
  StartRoutine(Tie(_balloons.front(), _obstacles.front()));
}

engine::Routine BalloonTestScene::Tie(Ref<Box2DBody> balloon, Ref<Box2DBody> obstacle) {
  co_await engine::NextFrame{};
  const auto world = Box2DManager::Instance().GetWorld();
  if (!world || !balloon || !obstacle || !balloon->GetBody() || !obstacle->GetBody()) {
    Console::Error("创建关节失败：物理体为空");
    co_return;
  }
  const FVector2 from = balloon->GetBody()->GetPosition(), to = obstacle->GetBody()->GetPosition();
  const FP length = FVector2::Distance(from, to);
  Console::Log(Format("气球位置: {0}, 障碍物位置: {1}, 实际距离: {2}", from, to, length));
  physics::DistanceJointDef def;
  def.BodyA = balloon->GetBody().get();
  def.BodyB = obstacle->GetBody().get();
  def.Length = def.MinLength = def.MaxLength = length;
  def.Stiffness = FP(jointStiffness);
  def.Damping = FP(jointDamping);
  _joints.push_back(world->CreateJoint(def));
  Console::Log(Format("已创建关节连接气球和障碍物，长度: {0}", length));
}

void BalloonTestScene::DelBalloon() {
  if (!_balloons.empty()) {
    const Ref<Box2DBodyBalloon> oldest = _balloons.front();
    _balloons.erase(_balloons.begin());
    DestroyObject(oldest);
  }
  Console::Log("已删除气球");
}

void BalloonTestScene::ClearBalloon() {
  DestroyObjects(_balloons);
  Console::Log("已清除气球");
}

void BalloonTestScene::ClearObstacles() {
  DestroyObjects(_obstacles);
  Console::Log("已清除障碍物");
}

void BalloonTestScene::ClearJoints() {
  if (const auto world = Box2DManager::Instance().GetWorld())
    for (const auto& joint : _joints) world->DestroyJoint(joint.get());
  _joints.clear();
  Console::Log("已清除关节");
}

void BalloonTestScene::ClearAll() {
  ClearBalloon();
  ClearObstacles();
  ClearJoints();
  Console::Log("已清除所有对象");
}

void BalloonTestScene::RecreateBalloon() {
  ClearBalloon();
  CreateBalloon();
}

void BalloonTestManager::ForEachButton(const std::function<void(engine::Button&, engine::Callback<void()>)>& call) {
  if (createButton) call(*createButton, {this, &BalloonTestManager::CreateBalloon});
  if (deleteButton) call(*deleteButton, {this, &BalloonTestManager::DeleteBalloon});
  if (clearButton) call(*clearButton, {this, &BalloonTestManager::ClearBalloon});
}

void BalloonTestManager::OnStart() {
  if (uiCanvas) uiCanvas->SetActive(showUI);
  OnFrame();
  ForEachButton([](engine::Button& button, auto act) { button.onClick.Add(std::move(act)); });
  if (balloonTestScene) balloonTestScene->Owner().SetActive(true);
  Console::Log("气球测试管理器已启动");
}

void BalloonTestManager::OnFrame() {
  if (infoText) infoText->SetText("气球测试场景\n");
}

void BalloonTestManager::OnFixedStep() {
  Box2DManager::Instance().Step(engine::Player::Current().clock.UnscaledDeltaTime());
}

void BalloonTestManager::OnDestroy() {
  ForEachButton([](engine::Button& button, const auto& act) { button.onClick.Remove(act); });
  Box2DManager::Instance().Clear();
}

void BalloonTestManager::Tell(void (BalloonTestScene::*act)(), const char* done) {
  if (!balloonTestScene) return;
  (*balloonTestScene.*act)();
  Console::Log(done);
}

}  // namespace physics_game
