#include "minigames/pinball/effect_pool.h"

#include <algorithm>

#include "ui/toolbox/ugui_tools.h"
#include "ui/toolbox/wrappers.h"

namespace minigames {

using engine::GameObject;

void PinBallEffectPool::CacheFxTemplates() {
  _fxTemplateByName.clear();
  const engine::Transform& board = _board.GetTransform();
  for (int i = 0; i < board.ChildCount(); ++i) {
    GameObject& child = board.GetChild(i)->Owner();
    if (!child.Name().starts_with("fx_ui_pinballgame_")) continue;
    _fxTemplateByName[child.Name()] = &child;
  }
  HideTemplates();
}

void PinBallEffectPool::HideTemplates() const {
  for (const auto& [name, effect] : _fxTemplateByName)
    if (effect) effect->SetActive(false);
}

void PinBallEffectPool::OnCopy(engine::Traces& traces) const {
  for (const ActiveFxState& state : _activeFxStates) traces.Made(state.go.Get());
  for (const auto& [name, idle] : _fxPoolByTemplateName)
    for (const Instance& instance : idle) traces.Made(instance.Get());
}

std::string_view PinBallEffectPool::ResolveSceneFxTemplateName(std::string_view fxId) {
  if (fxId == "fx_ball_die") return "fx_ui_pinballgame_boom";
  if (fxId == "fx_icon_plus_one_die") return "fx_ui_pinballgame_green";
  if (fxId == "fx_ball_hit" || fxId == "fx_icon_plus_one_hit") return "fx_ui_pinballgame_white";
  return fxId;
}

void PinBallEffectPool::PlayDeathFx(std::string_view fxId, engine::Vector3 localPos) {
  const auto found = _fxTemplateByName.find(ResolveSceneFxTemplateName(fxId));
  if (found == _fxTemplateByName.end() || !found->second) return;
  const Instance instance = TakeInstance(found->first, *found->second);
  engine::Transform& place = instance->GetTransform();
  place.SetParent(&_board.GetTransform(), false);
  place.localPosition = localPos;
  place.localRotation = {};
  instance->SetActive(true);
  ui::UGUITools::PlayParticleSystems(*instance);
  _activeFxStates.push_back({found->first, instance, GetFxLifetime(*instance)});
}

PinBallEffectPool::Instance PinBallEffectPool::TakeInstance(const std::string& templateName,
                                                            const GameObject& original) {
  auto& idle = _fxPoolByTemplateName[templateName];
  while (!idle.empty()) {
    const Instance instance = idle.back();
    idle.pop_back();
    if (instance) return instance;
  }
  GameObject& made = GameObject::Instantiate(original, &_board.GetTransform());
  made.SetName(templateName);
  return &made;
}

float PinBallEffectPool::GetFxLifetime(const GameObject& instance) {
  float lifetime = 0.6f;
  for (const auto* wrapper : instance.GetComponentsInChildren<ui::ParticleWrapper>(true))
    lifetime = std::max(lifetime, wrapper->lifetime);
  for (const auto* particles : instance.GetComponentsInChildren<engine::ParticleSystem>(true))
    lifetime = std::max(lifetime, particles->startLifetime + particles->duration);
  return lifetime;
}

void PinBallEffectPool::TickActiveFxStates(float seconds) {
  if (seconds <= 0) return;
  std::erase_if(_activeFxStates, [&](ActiveFxState& state) {
    if (!state.go) return true;
    state.remainTime -= seconds;
    if (state.remainTime > 0) return false;
    RecycleFxInstance(state);
    return true;
  });
}

void PinBallEffectPool::RecycleFxInstance(const ActiveFxState& state) {
  if (!state.go) return;
  state.go->SetActive(false);
  state.go->GetTransform().SetParent(&_board.GetTransform(), false);
  _fxPoolByTemplateName[state.templateName].push_back(state.go);
}

void PinBallEffectPool::ClearAllFxStates() {
  for (const ActiveFxState& state : _activeFxStates) RecycleFxInstance(state);
  _activeFxStates.clear();
}

}  // namespace minigames
