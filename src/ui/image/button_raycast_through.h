// A button that doesn't keep a finger to itself: what lies beneath is pressed, released and clicked with it.
#pragma once

#include "engine/ui/selectable.h"

namespace ui {

class ButtonRaycastThrough : public engine::Button {
 public:
  void OnPointerDown(engine::PointerEventData& eventData) override;
  void OnPointerClick(engine::PointerEventData& eventData) override;
};

}  // namespace ui
