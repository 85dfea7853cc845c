#include "ui/image/button_raycast_through.h"

#include "engine/ui/event_system.h"

namespace ui {

using namespace engine;

// To the first element beneath, and to nothing further below. Of several such buttons one over the other, each passes
// the event on once.
template <class Handler>
void ButtonRaycastThrough::RaycastThrough(void (Handler::*method)(PointerEventData&), PointerEventData& eventData,
                                          Told& told) {
  const EventSystem* const system = EventSystem::Current();
  if (!system || _isPassing) return;
  _isPassing = true;
  const Ref<GameObject> hit = eventData.pointerCurrentRaycast.gameObject, current = hit ? hit : eventData.pointerDrag;
  std::vector<RaycastResult> raycastResults;
  system->RaycastAll(eventData, raycastResults);
  for (const RaycastResult& result : raycastResults) {
    if (!result.gameObject || result.gameObject == current || result.gameObject == &Owner()) continue;
    GameObject* const handler = EventSystem::GetEventHandler<Handler>(result.gameObject.Get());
    const auto* const button = handler ? handler->GetComponent<ButtonRaycastThrough>() : nullptr;
    if (handler && (handler == current.Get() || (button && button->_isPassing))) continue;
    told.Begin(handler, method, eventData);
    break;
  }
  _isPassing = false;
}

void ButtonRaycastThrough::OnPointerDown(PointerEventData& eventData) {
  Button::OnPointerDown(eventData);
  RaycastThrough(&PointerDownHandler::OnPointerDown, eventData, _pressed[eventData.pointerId]);
}

void ButtonRaycastThrough::OnPointerUp(PointerEventData& eventData) {
  Button::OnPointerUp(eventData);
  _pressed[eventData.pointerId].End(&PointerUpHandler::OnPointerUp, eventData);
}

void ButtonRaycastThrough::OnPointerClick(PointerEventData& eventData) {
  Button::OnPointerClick(eventData);
  Told clicked;
  RaycastThrough(&PointerClickHandler::OnPointerClick, eventData, clicked);
}

}  // namespace ui
