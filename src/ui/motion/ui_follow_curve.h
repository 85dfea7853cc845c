// Drives elements of the user interface by the places of other objects: how far one stands inside a box decides, by
// drawn curves, where its element stands and how large it is.
#pragma once

#include <utility>
#include <vector>

#include "engine/animation/curve.h"
#include "engine/scene/component.h"
#include "engine/ui/rect_transform.h"

namespace ui {

// A curve without keys has no say. Their names tell which axis of the box leads to which of the element.
class UIFollowCurve : public engine::Component {
 public:
  static void Fields(auto& f) {
    engine::List<&UIFollowCurve::TargetMin, &UIFollowCurve::TargetMax, &UIFollowCurve::posMin, &UIFollowCurve::posMax,
                 &UIFollowCurve::curvePX2X, &UIFollowCurve::curvePY2Y, &UIFollowCurve::curvePZ2X,
                 &UIFollowCurve::curvePZ2Y, &UIFollowCurve::scaleMin, &UIFollowCurve::scaleMax, &UIFollowCurve::curveSX,
                 &UIFollowCurve::curveSY, &UIFollowCurve::curveSZ, &UIFollowCurve::sizeMin, &UIFollowCurve::sizeMax,
                 &UIFollowCurve::curveRZ2X, &UIFollowCurve::curveRZ2Y>(f);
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
  void Remove(const engine::RectTransform* origin);
  void Clear() { _targets.clear(); }

  void OnFrame() override;
  void OnPooled() override { Clear(); }

 private:
  void Drive(engine::RectTransform& origin, engine::Vector3 place) const;

  std::vector<std::pair<engine::LifeRef<engine::RectTransform>, engine::LifeRef<engine::Transform>>> _targets;
};

}  // namespace ui
