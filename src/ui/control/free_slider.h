// Base of the sliders whose handle moves over an area: the rectangle of the handle's parent. The handle hangs on its
// anchors, so it keeps its place when the area grows.
#pragma once

#include <optional>

#include "engine/ui/rect_transform.h"
#include "engine/ui/selectable.h"

namespace ui {

// Assignments that tell whether anything has changed.
struct UISliderUtilies {
  template <class T>
  static bool SetStruct(T& current, const T& newValue) {
    if (current == newValue) return false;
    current = newValue;
    return true;
  }
  template <class T>
  static bool SetClass(engine::Ref<T>& current, const engine::Ref<T>& newValue) { return SetStruct(current, newValue); }
};

class FreeSlider : public engine::Selectable,
                   public engine::InitializePotentialDragHandler,
                   public engine::DragHandler {
 public:
  static void Fields(auto& f) {
    Selectable::Fields(f);
    engine::List<&FreeSlider::_handleRect>(f);
  }

  engine::RectTransform* handleRect() const { return _handleRect.Get(); }
  void SetHandleRect(engine::RectTransform* handle);

  void OnInitializePotentialDrag(engine::PointerEventData& event) override { event.useDragThreshold = false; }
  // The handle jumps under the finger.
  void OnPointerDown(engine::PointerEventData& event) override;
  void OnDrag(engine::PointerEventData& event) override;
  void OnEnable() override;
  void OnRectChanged() override { ShowHandle(); }
  void OnFieldsChanged() override;

 protected:
  // In shares of the area.
  virtual engine::Vector2 HandlePlace() const = 0;
  // The finger is there, counted from the area's lower left corner; the area has a size.
  virtual void Follow(engine::Vector2 point, engine::Vector2 areaSize) = 0;

  engine::RectTransform* Area() const;
  void ShowHandle();

 private:
  void FollowFinger(const engine::PointerEventData& event);
  engine::Ref<engine::RectTransform> _handleRect;
};

}  // namespace ui
