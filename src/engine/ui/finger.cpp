#include "engine/ui/finger.h"

#include <utility>

#include "engine/ui/event_system.h"

namespace engine {

void Finger::Press() {
  const Ref<GameObject> object = event.pointerCurrentRaycast.gameObject;
  event.pressPosition = event.position;
  event.pointerPressRaycast = event.pointerCurrentRaycast;
  event.eligibleForClick = true;
  // All stand before anybody hears of it, as they may leave at once.
  _owner = EventSystem::GetEventHandler<PointerDownHandler, PointerClickHandler, DragHandler>(object.Get());
  event.pointerPress = EventSystem::GetEventHandler<PointerDownHandler>(object.Get());
  event.pointerClick = EventSystem::GetEventHandler<PointerClickHandler>(object.Get());
  event.pointerDrag = object;
  Enter(object.Get());
  _pressed.Begin(event.pointerPress.Get(), &PointerDownHandler::OnPointerDown, event);
  event.pointerDrag = EventSystem::GetEventHandler<DragHandler>(event.pointerDrag.Get());
  EventSystem::Execute(event.pointerDrag.Get(), &InitializePotentialDragHandler::OnInitializePotentialDrag, event);
}

void Finger::Move(float dragThreshold) {
  Enter(event.pointerCurrentRaycast.gameObject.Get());
  if (event.delta == Vector2() || !event.pointerDrag) return;
  if (!event.dragging) {
    const Vector2 way = event.position - event.pressPosition, end = event.position;
    if (!event.useDragThreshold) dragThreshold = 0;
    if (way.Length() < dragThreshold) return;
    // It begins where the way has become one: between slow frames the finger has gone much further by now.
    event.dragging = true;
    event.position = event.pressPosition + way * (dragThreshold / std::max(way.Length(), 1e-3f));
    _dragged.Begin(event.pointerDrag.Get(), &BeginDragHandler::OnBeginDrag, event);
    event.delta = end - event.position;
    event.position = end;
  }
  // Whoever was pressed, and isn't dragged, is let go.
  if (event.pointerPress != event.pointerDrag) {
    _pressed.End(&PointerUpHandler::OnPointerUp, event);
    event.pointerPress = nullptr;
    event.eligibleForClick = false;
  }
  if (event.dragging) EventSystem::Execute(event.pointerDrag.Get(), &DragHandler::OnDrag, event);  // else it has just left
}

void Finger::Lift(bool cancelled) {
  if (std::exchange(_isLifted, true)) return;  // a handler has ended the event system meanwhile
  _pressed.End(&PointerUpHandler::OnPointerUp, event);
  GameObject* const under =
      EventSystem::GetEventHandler<PointerClickHandler>(event.pointerCurrentRaycast.gameObject.Get());
  if (!cancelled && event.eligibleForClick && under && event.pointerClick == under)
    EventSystem::Execute(under, &PointerClickHandler::OnPointerClick, event);
  event.eligibleForClick = event.dragging = false;
  _dragged.End(&EndDragHandler::OnEndDrag, event);
  event.pointerPress = event.pointerClick = event.pointerDrag = nullptr;
  Enter(nullptr);
}

void Finger::LetGo(const Object* gone) {
  const auto* const tree = dynamic_cast<const GameObject*>(gone);
  const Told::Who leaves = [=](const Component& held) {
    if (tree) return held.GetTransform().IsChildOf(tree->GetTransform());
    return gone ? &held == gone : !Told::CanBeTouched(held);
  };
  const Told::Who stays = [&](const Component& held) { return !leaves(held); };
  const auto forget = [&](Ref<GameObject>& object, GameObject* next) { if (next != object.Get()) object = nullptr; };
  forget(event.pointerPress, EventSystem::GetEventHandler<PointerDownHandler>(event.pointerPress.Get(), stays));
  forget(event.pointerClick, EventSystem::GetEventHandler<PointerClickHandler>(event.pointerClick.Get(), stays));
  GameObject* const heir = EventSystem::GetEventHandler<DragHandler>(event.pointerDrag.Get(), stays);
  if (heir != event.pointerDrag.Get()) {
    event.pointerDrag = heir;
    if (std::exchange(event.dragging, false)) {
      // He hears of a begin with the next move, and counts from here.
      event.useDragThreshold = false;
      event.pressPosition = event.position;
    }
  }
  _pressed.End(&PointerUpHandler::OnPointerUp, event, leaves);
  _dragged.End(&EndDragHandler::OnEndDrag, event, leaves);
  _entered.End(&PointerExitHandler::OnPointerExit, event, leaves);
}

void Finger::Enter(GameObject* object) {
  std::vector<Ref<GameObject>> now;
  for (Transform* at = object ? &object->GetTransform() : nullptr; at; at = at->Parent()) now.emplace_back(&at->Owner());
  event.pointerEnter = object;
  _entered.End(&PointerExitHandler::OnPointerExit, event,
               [&](const Component& one) { return std::ranges::find(now, &one.Owner(), &Ref<GameObject>::Get) == now.end(); });
  for (const auto& entered : now) _entered.Begin(entered.Get(), &PointerEnterHandler::OnPointerEnter, event);
}

}  // namespace engine
