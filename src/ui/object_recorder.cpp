#include "ui/object_recorder.h"

#include <algorithm>

#include "engine/console.h"
#include "engine/ui/scroll_rect.h"
#include "engine/ui/toggle.h"

namespace ui {

using namespace engine;

ObjectRecorder::OP_CODE ObjectRecorder::Add(GameObject* obj, bool silent) {
  if (!obj) return OP_CODE::NOT_EXIST;
  if (GetObjKey(obj)) return OP_CODE::EXISTED;
  auto name = GenObjAutoName(*obj);
  if (!name) {
    if (!silent) Console::Error(Name() + ": too many objects are called " + obj->Name());
    return OP_CODE::EXISTED;
  }
  objs.push_back({std::move(*name), obj, int32_t(objs.size())});
  return OP_CODE::SUCCESS;
}

ObjectRecorder::OP_CODE ObjectRecorder::Remove(GameObject* obj) {
  const auto found = std::ranges::find(objs, obj, [](const NameAndGO& entry) { return entry.go.Get(); });
  if (found == objs.end()) return OP_CODE::NOT_EXIST;
  objs.erase(found);
  FixAll();
  return OP_CODE::SUCCESS;
}

void ObjectRecorder::Clear() {
  objs.clear();
  languages.clear();
}

void ObjectRecorder::FixAll() {
  for (size_t i = 0; i < objs.size(); ++i) objs[i].index = int32_t(i);
}

void ObjectRecorder::AutoInit() {
  const auto addAll = [&]<class T>(const std::vector<T*>& controls) {
    for (const T* control : controls) {
      const Transform* const above = control->GetTransform().Parent();
      if (above && above->Owner().GetComponentInParent<ObjectRecorder>() == this) Add(&control->Owner(), true);
    }
  };
  addAll(Owner().GetComponentsInChildren<ScrollRect>());
  addAll(Owner().GetComponentsInChildren<Button>());
  addAll(Owner().GetComponentsInChildren<Toggle>());
  addAll(Owner().GetComponentsInChildren<ToggleGroup>());
}

GameObject* ObjectRecorder::GetObjByName(std::string_view name) const {
  const auto hasName = [&](const NameAndGO& entry) { return entry.name == name; };
  const auto found = std::find_if(objs.rbegin(), objs.rend(), hasName);
  return found == objs.rend() ? nullptr : found->go.Get();
}

GameObject* ObjectRecorder::GetObjByIndex(int32_t index) const {
  return index >= 0 && size_t(index) < objs.size() ? objs[size_t(index)].go.Get() : nullptr;
}

std::optional<std::string> ObjectRecorder::GetObjKey(const GameObject* obj) const {
  const auto found = std::ranges::find_if(objs, [&](const NameAndGO& entry) { return obj && entry.go == obj; });
  return found == objs.end() ? std::nullopt : std::optional(found->name);
}

int32_t ObjectRecorder::GetObjKeyIndex(const GameObject*, std::string_view key) const {
  const auto found = std::ranges::find(objs, key, &NameAndGO::name);
  return found == objs.end() ? -1 : int32_t(found - objs.begin());
}

std::optional<std::string> ObjectRecorder::GenObjAutoName(const GameObject& obj) const {
  std::string base = obj.Name();
  const size_t at = seprator.empty() ? base.npos : base.find(seprator);
  if (at != base.npos && at > 0) base.erase(0, at + seprator.size());
  for (int number = 0; number < 10; ++number) {
    std::string name = number ? base + "_" + std::to_string(number) : base;
    if (GetObjKeyIndex(&obj, name) < 0) return name;
  }
  return std::nullopt;
}

std::optional<std::string> ObjectRecorder::GetLanguage(std::string_view key) const {
  const auto found = std::ranges::find(languages, key, &UILanguageItem::key);
  return found == languages.end() ? std::nullopt : std::optional(found->value);
}

}  // namespace ui
