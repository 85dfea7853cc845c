#include "ui/motion/uimg_system.h"

#include "engine/player.h"

namespace ui {

using namespace engine;

UIMGElementData UIMGSystem::ExChgElementData(const Transform& transform) {
  return {transform.localPosition, transform.localScale, transform.localRotation};
}

void UIMGSystem::AddElementData(const targetTran& target) {
  if (target.transform) _elementDataDict[target.transform->InstanceId()] = ExChgElementData(*target.transform);
}

std::optional<UIMGElementData> UIMGSystem::GetElementData(int insID) const {
  const auto found = _elementDataDict.find(insID);
  return found == _elementDataDict.end() ? std::nullopt : std::optional(found->second);
}

void UIMGTLConfigPlayer::OnCreate() {
  for (const auto& scene : Player::Current().scenes.All())
    for (const auto& root : scene->Roots())
      if (!_mgSystem) _mgSystem = root->GetComponentInChildren<UIMGSystem>();
}

void UIMGTLConfigPlayer::Play(const std::string& configPath) {
  auto known = _configDict.find(configPath);
  if (known == _configDict.end()) known = _configDict.emplace(configPath, LoadConfig(configPath)).first;
  if (known->second) known->second->Play(targets);
}

void UIMGTLConfigPlayer::RecordStatus() {
  if (_mgSystem && !targets.empty()) _mgSystem->AddElementData(targets.front());
}

void UIMGTLConfigPlayer::ResetStatus() {
  for (const auto& [path, step] : _configDict)
    if (step) step->Stop({});
  Transform* const target = targets.empty() ? nullptr : targets.front().transform.Get();
  if (!_mgSystem || !target) return;
  if (const auto data = _mgSystem->GetElementData(target->InstanceId())) {
    target->localPosition = data->position;
    target->localScale = data->scale;
    target->localRotation = data->rotation;
  }
}

}  // namespace ui
