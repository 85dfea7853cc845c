// A button that doesn't keep a finger to itself: what lies beneath is pressed, released and clicked with it.
#pragma once

#include <functional>

#include "engine/ui/selectable.h"

namespace ui {

class ButtonRaycastThrough : public engine::Button {
 public:
  void OnPointerDown(engine::PointerEventData& eventData) override;
  void OnPointerClick(engine::PointerEventData& eventData) override;

 private:
  template <class Handler>
  void RaycastThrough(const engine::PointerEventData& eventData, const std::function<void(engine::GameObject*)>& pass);
  bool _isPassing = false;
};

}  // namespace ui
