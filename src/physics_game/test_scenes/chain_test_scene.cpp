#include "physics_game/test_scenes/chain_test_scene.h"

#include "core/format.h"
#include "engine/console.h"
#include "engine/scene/code_names.h"

namespace physics_game {

using engine::Console;

void ChainTestScene::OnStart() {
  TestScene::OnStart();
  for (auto* chain : Owner().GetComponentsInChildren<Box2DBodyChain>()) _chains.emplace_back(chain);
}

void ChainTestScene::CreateChain() { Console::Log("已创建绳索"); }

void ChainTestScene::DelChain() {
  if (!_chains.empty()) {
    const engine::Ref<Box2DBodyChain> first = _chains.front();
    _chains.erase(_chains.begin());
    DestroyObject(first);
  }
  Console::Log("已删除绳索");
}

void ChainTestScene::ClearChain() {
  DestroyObjects(_chains);
  Console::Log("已清除绳索");
}

void ChainTestScene::CycleChainType() {
  chainType = ChainType((int(chainType) + 1) % 6);
  ClearChain();
}

void ChainTestScene::ClearAll() {
  ClearChain();
  Console::Log("已清除所有对象");
}

void ChainTestScene::DrawPanel() {
  Panel panel;
  panel.Label("绳索测试控制");
  panel.Label(core::Format("绳索类型: {0}", engine::EnumNames<ChainType>[size_t(chainType) % 6]));
  panel.Label(core::Format("绳索数量: {0}", GetChainCount()));
  panel.Space();
  for (const char* line : {"按键控制:", "R - 创建绳索", "D - 删除绳索", "C - 清除所有绳索", "Space - 重新创建绳索",
                           "T - 切换绳索类型"})
    panel.Label(line);
}

}  // namespace physics_game
