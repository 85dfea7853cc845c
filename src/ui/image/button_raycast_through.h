// A button that doesn't keep a finger to itself: what lies beneath is pressed, released and clicked with it.
#pragma once

#include <map>

#include "engine/ui/finger.h"
#include "engine/ui/selectable.h"

namespace ui {

class ButtonRaycastThrough : public engine::Button {
 public:
  void OnPointerDown(engine::PointerEventData& eventData) override;
  void OnPointerUp(engine::PointerEventData& eventData) override;
  void OnPointerClick(engine::PointerEventData& eventData) override;

 private:
  template <class Handler>
  void RaycastThrough(void (Handler::*method)(engine::PointerEventData&), engine::PointerEventData& eventData,
                      engine::Told& told);

  std::map<int, engine::Told> _pressed;  // beneath, by finger: they are let go, wherever it has gone
  bool _isPassing = false;
};

}  // namespace ui
