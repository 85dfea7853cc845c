// Drives elements of the user interface by the places of other objects: how far one stands inside a box decides, by
// drawn curves, where its element stands and how large it is.
#pragma once

#include <unordered_map>

#include "engine/animation/curve.h"
#include "engine/scene/component.h"
#include "engine/ui/rect_transform.h"

namespace ui {

// A curve without keys has no say. Their names tell which axis of the box leads to which of the element.
class UIFollowCurve : public engine::Component {
 public:
  static void Fields(auto& f) {
    f("TargetMin", &UIFollowCurve::TargetMin);
    f("TargetMax", &UIFollowCurve::TargetMax);
    f("posMin", &UIFollowCurve::posMin);
    f("posMax", &UIFollowCurve::posMax);
    f("curvePX2X", &UIFollowCurve::curvePX2X);
    f("curvePY2Y", &UIFollowCurve::curvePY2Y);
    f("curvePZ2X", &UIFollowCurve::curvePZ2X);
    f("curvePZ2Y", &UIFollowCurve::curvePZ2Y);
    f("scaleMin", &UIFollowCurve::scaleMin);
    f("scaleMax", &UIFollowCurve::scaleMax);
    f("curveSX", &UIFollowCurve::curveSX);
    f("curveSY", &UIFollowCurve::curveSY);
    f("curveSZ", &UIFollowCurve::curveSZ);
    f("sizeMin", &UIFollowCurve::sizeMin);
    f("sizeMax", &UIFollowCurve::sizeMax);
    f("curveRZ2X", &UIFollowCurve::curveRZ2X);
    f("curveRZ2Y", &UIFollowCurve::curveRZ2Y);
  }

  engine::Vector3 TargetMin, TargetMax;  // the box, below the target's parent
  engine::Vector3 posMin, posMax;
  engine::AnimationCurve curvePX2X, curvePY2Y, curvePZ2X, curvePZ2Y;
  engine::Vector3 scaleMin{1, 1, 1}, scaleMax{1, 1, 1};
  engine::AnimationCurve curveSX, curveSY, curveSZ;  // the product counts, in all directions
  engine::Vector2 sizeMin, sizeMax;
  engine::AnimationCurve curveRZ2X, curveRZ2Y;

  // Throws when the element has a target already.
  void Add(engine::RectTransform& origin, engine::Transform& target);
  void Remove(const engine::RectTransform* origin) { _targets.erase(origin); }
  void Clear() { _targets.clear(); }

  void OnFrame() override;

 private:
  void Drive(engine::RectTransform& origin, engine::Vector3 place) const;

  std::unordered_map<engine::Ref<engine::RectTransform>, engine::Ref<engine::Transform>> _targets;
};

}  // namespace ui
