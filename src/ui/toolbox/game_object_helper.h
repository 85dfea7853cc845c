// Places, turns and sizes objects by plain numbers, which scripts do many times a frame. Each call takes a scene object
// or one of its components, and does nothing when it gets neither.
#pragma once

#include <utility>

#include "engine/math.h"
#include "engine/scene/game_object.h"

namespace ui {

class GameObjectHelper {
 public:
  using Object = engine::Object;
  using Component = engine::Component;
  using GameObject = engine::GameObject;
  using Vector2 = engine::Vector2;
  using Vector3 = engine::Vector3;

  static void localPosition(Object* obj, float x, float y, float z);
  static void position(Object* obj, float x, float y, float z);
  static void localScale(Object* obj, float x, float y, float z);
  static void eulerAngles(Object* obj, float x, float y, float z);
  static void localRotation(Object* obj, float x, float y, float z, float w);
  static void localRotationEuler(Object* obj, float x, float y, float z);

  static void localPositionC(Component* obj, float x, float y, float z) { localPosition(obj, x, y, z); }
  static void positionC(Component* obj, float x, float y, float z) { position(obj, x, y, z); }
  static void localPositionG(GameObject* obj, float x, float y, float z) { localPosition(obj, x, y, z); }
  static void positionG(GameObject* obj, float x, float y, float z) { position(obj, x, y, z); }

  // Of a scene object or an element of the user interface; no other component will do.
  static void anchoredPosition3D(Object* obj, float x, float y, float z);
  static void rectTransformSize(Object* obj, float width, float height);
  static Vector2 getRectTransformSize(Object* obj);

  // The place that `ctrl_obj` would have below `dest_obj`, moved by `fix_pos` in the world, as `ctrl_obj` sees it.
  static Vector3 GetObjTransformPoint(const GameObject& ctrl_obj, const GameObject& dest_obj, Vector3 fix_pos);
  // From the one to the other, as the parent sees it.
  static Vector3 GetObjDeltaPos(const GameObject& parent_obj, const GameObject& start_obj, const GameObject& ref_obj);
  // A place below the one, as the other sees it.
  static Vector3 GetRebindPos(const engine::Transform& org_tran, const engine::Transform& dest_tran, Vector3 offset);

  // How far a slowing body goes in that time, and its velocity then. Velocities are per frame at 60 frames a second;
  // the strength is the loss in thousandths a millisecond.
  static std::pair<Vector2, Vector2> SpringDampen(Vector2 velocity, float strength, float deltaTime);
  static Vector2 GetFixUV(Vector2 uva, Vector2 uvb, Vector2 org_uv);

  // Kept for their callers.
  static engine::Vector4 GetUIWidgetPixelPos(const GameObject* /*obj*/) { return {}; }
  static void RemoveAllUIEventListener(const GameObject* /*obj*/) {}
};

}  // namespace ui
