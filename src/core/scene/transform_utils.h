// Places objects in one call, for scripts that do it many times a frame; moves and turns them over time. Angles are in
// degrees, places and sizes relative to the parent unless said otherwise.
#pragma once

#include "engine/callback.h"
#include "engine/ui/rect_transform.h"

namespace core {

class TransformUtils {
 public:
  using Node = engine::Transform;
  using Rect = engine::RectTransform;
  using Vector3 = engine::Vector3;
  using EndLuaFunction = engine::Callback<void()>;

  static void SetP(Node& node, float px, float py, float pz) { node.localPosition = {px, py, pz}; }
  static void SetS(Node& node, float sx, float sy, float sz) { node.localScale = {sx, sy, sz}; }
  static void SetR(Node& node, float rx, float ry, float rz) { node.SetLocalEulerAngles({rx, ry, rz}); }
  static void SetPS(Node& node, float px, float py, float pz, float sx, float sy, float sz) {
    SetP(node, px, py, pz);
    SetS(node, sx, sy, sz);
  }
  static void SetPR(Node& node, float px, float py, float pz, float rx, float ry, float rz) {
    SetP(node, px, py, pz);
    SetR(node, rx, ry, rz);
  }
  static void SetSR(Node& node, float sx, float sy, float sz, float rx, float ry, float rz) {
    SetS(node, sx, sy, sz);
    SetR(node, rx, ry, rz);
  }
  static void SetPSR(Node& node, float px, float py, float pz, float sx, float sy, float sz, float rx, float ry,
                     float rz) {
    SetPS(node, px, py, pz, sx, sy, sz);
    SetR(node, rx, ry, rz);
  }
  static void ResetPSR(Node& node) { SetPSR(node, 0, 0, 0, 1, 1, 1, 0, 0, 0); }

  static void SetAP(Rect& rect, float px, float py, float /*pz*/) { rect.SetAnchoredPosition({px, py}); }
  static void SetSize(Rect& rect, float width, float height) { rect.SetSizeDelta({width, height}); }
  static void SetPivot(Rect& rect, float px, float py) { rect.SetPivot({px, py}); }
  // The rectangle fills its parent.
  static void SetFullScreenAdaptation(Rect& rect);

  // Takes over the place and the turn in the world, as asked.
  static void SyncByTargetTransform(Node* node, const Node* targetTransforn, bool syncPos, bool syncAngle);

  // Invisible is far behind everything; the object stays active.
  static void SetGoVisibleByPosZ(engine::GameObject& obj, bool visible);

  // A move takes the place of all that was moving the node. `onEndLuaFunc` is called when the move is complete; the
  // first two also call it when the node is destroyed on the way. The eases are the tweens' curve numbers; where there
  // are two, the second is for y and z.
  static void TransformTweenLocalMove(Node* node, float move_time, Vector3 end_pos, int x_ease, int y_ease,
                                      EndLuaFunction onEndLuaFunc);
  static void TransformTweenMove(Node* node, float move_time, Vector3 end_pos, int x_ease, int y_ease,
                                 EndLuaFunction onEndLuaFunc);
  static void TransformTweenMove3D(Node* node, float move_time, float end_x, float end_y, float end_z, int x_ease,
                                   int y_ease, int z_ease, EndLuaFunction onEndLuaFunc);
  static void TransformTweenRotate3D(Node* node, float move_time, float end_x, float end_y, float end_z, int ease,
                                     EndLuaFunction onEndLuaFunc);

  // As the forward axis would turn into `dir`.
  static Vector3 rotateByDir(Vector3 source, Vector3 dir);
  // As the forward axis would turn to look from `src` to `dest`.
  static Vector3 rotateByDest(Vector3 src, Vector3 forward, Vector3 dest);
  // A half turn is always one about the up axis.
  static Vector3 rotateByAngle(float angle, Vector3 source, Vector3 axis);
};

}  // namespace core
