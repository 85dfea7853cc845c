#include "ui/image/button_raycast_through.h"

#include "engine/ui/event_system.h"

namespace ui {

using namespace engine;

// To the first element beneath, and to nothing further below. Of several such buttons one over the other, each passes
// the event on once.
template <class Handler>
void ButtonRaycastThrough::RaycastThrough(const PointerEventData& eventData,
                                          const std::function<void(GameObject*)>& pass) {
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
    pass(handler);
    break;
  }
  _isPassing = false;
}

void ButtonRaycastThrough::OnPointerDown(PointerEventData& eventData) {
  Button::OnPointerDown(eventData);
  if (auto* const finger = dynamic_cast<Finger*>(&eventData))
    RaycastThrough<PointerDownHandler>(eventData, [=](GameObject* beneath) { finger->PressToo(beneath); });
}

void ButtonRaycastThrough::OnPointerClick(PointerEventData& eventData) {
  Button::OnPointerClick(eventData);
  RaycastThrough<PointerClickHandler>(eventData, [&](GameObject* beneath) {
    EventSystem::Execute(beneath, &PointerClickHandler::OnPointerClick, eventData);
  });
}

}  // namespace ui
