// Keeps elements of the user interface over things in the scene: names over heads, marks over places. The application
// moves them after each frame; what is out of view is parked far off the screen.
#pragma once

#include <vector>

#include "engine/graphics/camera.h"
#include "engine/parts.h"
#include "engine/scene/game_object.h"

namespace ui {

// To a fixed place.
struct UIFollowPosInfo {
  engine::LifeRef<engine::GameObject> ui_object;
  engine::Vector3 world_pos;
  bool out_remove_bind = false;  // ends when the place is out of view, or what stands there is switched off
  bool in_world_space = false;   // the element stands in the world itself, not in front of the interface's camera
};

// To an object.
struct UIFollowTargetInfo {
  engine::LifeRef<engine::GameObject> ui_object;
  engine::Vector3 offset;
  engine::LifeRef<engine::GameObject> world_object;
  bool out_remove_bind = false, in_world_space = false;
  engine::Ref<engine::Transform> t_local_pos_bind;  // in world space its local position is added
};

class UIFollowTargetMgr {
 public:
  static UIFollowTargetMgr& instance() { return engine::Part<UIFollowTargetMgr>(); }

  // An element may follow an object and have a place at once; a new binding replaces the old one of its kind.
  void BindWorldObj(engine::GameObject* ui_object, engine::GameObject* world_object, engine::Vector3 offset,
                    bool out_remove_bind, bool in_world_space, engine::Transform* t_local_pos_bind = nullptr);
  void BindWorldPos(engine::GameObject* ui_object, engine::Vector3 world_pos, bool out_remove_bind,
                    bool in_world_space);
  void UnBind(const engine::GameObject* ui_object);

  void LateUpdate();

 private:
  void InitCamera();
  // False when it is out of view, and parked.
  bool Place(engine::GameObject& ui_object, engine::Vector3 point, bool in_world_space, engine::Vector3 shift = {});
  bool Follow(const UIFollowTargetInfo& binding);
  bool Follow(const UIFollowPosInfo& binding);
  template <class Binding> void FollowAll(std::vector<Binding>& bindings);

  std::vector<UIFollowTargetInfo> _followTargetList;
  std::vector<UIFollowPosInfo> _followPosList;
  engine::Ref<engine::Camera> _gameCamera, _uiCamera;
};

}  // namespace ui
