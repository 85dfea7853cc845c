#include "ui/toolbox/game_object_helper.h"

#include <algorithm>
#include <cmath>

#include "engine/ui/graphic.h"
#include "engine/ui/rect_transform.h"

namespace ui {

using engine::RectTransform;
using engine::Transform;
using engine::Vector2;
using engine::Vector3;

namespace {
Transform* TransformOf(engine::Object* obj) {
  if (auto* object = dynamic_cast<engine::GameObject*>(obj)) return &object->GetTransform();
  auto* component = dynamic_cast<engine::Component*>(obj);
  return component ? &component->GetTransform() : nullptr;
}

RectTransform* RectOf(engine::Object* obj) {
  if (auto* object = dynamic_cast<engine::GameObject*>(obj)) return object->GetComponent<RectTransform>();
  auto* element = dynamic_cast<engine::Graphic*>(obj);
  return element ? element->GetRect() : nullptr;
}
}  // namespace

void GameObjectHelper::localPosition(Object* obj, float x, float y, float z) {
  if (Transform* transform = TransformOf(obj)) transform->localPosition = {x, y, z};
}
void GameObjectHelper::position(Object* obj, float x, float y, float z) {
  if (Transform* transform = TransformOf(obj)) transform->SetPosition({x, y, z});
}
void GameObjectHelper::localScale(Object* obj, float x, float y, float z) {
  if (Transform* transform = TransformOf(obj)) transform->localScale = {x, y, z};
}
void GameObjectHelper::eulerAngles(Object* obj, float x, float y, float z) {
  if (Transform* transform = TransformOf(obj)) transform->SetEulerAngles({x, y, z});
}
void GameObjectHelper::localRotation(Object* obj, float x, float y, float z, float w) {
  if (Transform* transform = TransformOf(obj)) transform->localRotation = {x, y, z, w};
}
void GameObjectHelper::localRotationEuler(Object* obj, float x, float y, float z) {
  if (Transform* transform = TransformOf(obj)) transform->SetLocalEulerAngles({x, y, z});
}

void GameObjectHelper::anchoredPosition3D(Object* obj, float x, float y, float z) {
  if (RectTransform* rect = RectOf(obj)) rect->SetAnchoredPosition3D({x, y, z});
}
void GameObjectHelper::rectTransformSize(Object* obj, float width, float height) {
  if (RectTransform* rect = RectOf(obj)) rect->SetSizeDelta({width, height});
}
Vector2 GameObjectHelper::getRectTransformSize(Object* obj) {
  const RectTransform* rect = RectOf(obj);
  return rect ? rect->SizeDelta() : Vector2();
}

Vector3 GameObjectHelper::GetObjTransformPoint(const GameObject& ctrl_obj, const GameObject& dest_obj,
                                               Vector3 fix_pos) {
  const Transform& ctrl = ctrl_obj.GetTransform();
  return ctrl.InverseTransformPoint(dest_obj.GetTransform().TransformPoint(ctrl.localPosition) + fix_pos);
}

Vector3 GameObjectHelper::GetObjDeltaPos(const GameObject& parent_obj, const GameObject& start_obj,
                                         const GameObject& ref_obj) {
  const Transform& parent = parent_obj.GetTransform();
  return parent.InverseTransformPoint(ref_obj.GetTransform().Position()) -
         parent.InverseTransformPoint(start_obj.GetTransform().Position());
}

Vector3 GameObjectHelper::GetRebindPos(const Transform& org_tran, const Transform& dest_tran, Vector3 offset) {
  return dest_tran.InverseTransformPoint(org_tran.TransformPoint(offset));
}

std::pair<Vector2, Vector2> GameObjectHelper::SpringDampen(Vector2 velocity, float strength, float deltaTime) {
  const float milliseconds = std::nearbyint(std::min(deltaTime, 1.0f) * 1000), kept = 1 - strength * 0.001f;
  if (!(kept > 0)) return {};
  const float left = std::pow(kept, milliseconds);
  const float way = kept == 1 ? milliseconds : (left - 1) / std::log(kept);
  return {velocity * (way * 0.06f), velocity * left};
}

Vector2 GameObjectHelper::GetFixUV(Vector2 uva, Vector2 uvb, Vector2 org_uv) {
  return {uva.x + (uvb.x - uva.x) * org_uv.x, uva.y + (uvb.y - uva.y) * org_uv.y};
}

}  // namespace ui
