// The engine's own types, as far as scripts get them into their hands. Other units extend them.
#include "core/script/bindings.h"
#include "core/script/script_paths.h"
#include "engine/asset.h"
#include "engine/game_object.h"
#include "engine/math.h"

namespace core {

using engine::Color;
using engine::Component;
using engine::GameObject;
using engine::Transform;
using engine::Vector2;
using engine::Vector3;

namespace {
char& ByteAt(lua::ByteArray& array, int index) {
  if (index < 0 || size_t(index) >= array.bytes.size())
    throw std::out_of_range("no byte " + std::to_string(index) + " in an array of " + std::to_string(array.bytes.size()));
  return array.bytes[size_t(index)];
}
}  // namespace

void BindEngine(lua::Registry& r) {
  r.cls<GameObject>(paths::GameObject)
      .prop<&GameObject::Name, &GameObject::SetName>("name")
      .prop<&GameObject::GetTransform>("transform")
      .prop<&GameObject::ActiveSelf>("activeSelf")
      .prop<&GameObject::Layer, &GameObject::SetLayer>("layer")
      .fn<&GameObject::SetActive>("SetActive");
  r.cls<Component>(paths::Component)
      .prop<&Component::Name, &Component::SetName>("name")
      .prop<&Component::Owner>("gameObject")
      .prop<&Component::GetTransform>("transform");
  r.cls<Transform, Component>(paths::Transform)
      .prop<&Transform::Position, &Transform::SetPosition>("position")
      .prop<&Transform::localPosition>("localPosition")
      .prop<&Transform::LocalEulerAngles, &Transform::SetLocalEulerAngles>("localEulerAngles")
      .prop<&Transform::localScale>("localScale")
      .prop<&Transform::Parent, [](Transform& self, Transform* parent) { self.SetParent(parent); }>("parent");

  r.cls<Vector2>(paths::Vector2).ctor<float, float>(0, 0);
  r.cls<Vector3>(paths::Vector3).ctor<float, float, float>(0, 0, 0);
  r.cls<Color>(paths::Color).ctor<float, float, float, float>(0, 0, 0, 1);

  // As a byte string, zeros included.
  r.cls<engine::TextAsset>(paths::TextAsset).prop<&engine::TextAsset::Bytes>("text");

  r.cls<lua::ByteArray>(paths::ByteArray)
      .prop<[](const lua::ByteArray& self) { return self.bytes.size(); }>("Length")
      .items<[](lua::ByteArray& self, int i) { return uint8_t(ByteAt(self, i)); },
             [](const lua::ByteArray& self) { return self.bytes.size(); },
             [](lua::ByteArray& self, int i, uint8_t value) { ByteAt(self, i) = char(value); }>();
}

}  // namespace core
