#include "ui/image/button_raycast_through.h"

#include <ranges>

#include "engine/ui/event_system.h"

namespace ui {

using namespace engine;

// Who hears of the first element beneath all that the button consists of; nothing further below does.
template <class Handler>
static Ref<GameObject> Beneath(const Button& button, const PointerEventData& eventData) {
  GameObject* next = nullptr;
  for (const RaycastResult& hit : eventData.hits | std::views::reverse) {
    if (!hit.gameObject) continue;
    if (hit.gameObject->GetTransform().IsChildOf(button.GetTransform()))
      return EventSystem::GetEventHandler<Handler>(next);
    next = hit.gameObject.Get();
  }
  return nullptr;
}

// What the button itself opens or hides changes nothing about that.
void ButtonRaycastThrough::OnPointerDown(PointerEventData& eventData) {
  const Ref<GameObject> pressed = Beneath<PointerDownHandler>(*this, eventData),
                        clicked = Beneath<PointerClickHandler>(*this, eventData);
  Button::OnPointerDown(eventData);
  if (auto* const finger = dynamic_cast<Finger*>(&eventData)) finger->PressToo(pressed.Get(), clicked.Get());
}

void ButtonRaycastThrough::OnPointerClick(PointerEventData& eventData) {
  const Ref<GameObject> beneath = Beneath<PointerClickHandler>(*this, eventData);
  Button::OnPointerClick(eventData);
  if (auto* const finger = dynamic_cast<Finger*>(&eventData)) finger->ClickToo(beneath.Get());
}

}  // namespace ui
