#include "core/event_dispatcher.h"
#include "core/script/bindings.h"

namespace core {

void BindEvents(lua::Registry& r) {
  using lua::Any;
  r.cls<EventDispatcher>("GameEngine.Utils.EventDispatcher")
      .fn<&EventDispatcher::AddEventLuaListener>("AddEventLuaListener", Any())
      .fn<&EventDispatcher::RemoveEventLuaListener>("RemoveEventLuaListener", Any())
      .fn<&EventDispatcher::TriggerLuaEvent>("TriggerLuaEvent", Any(), Any())
      .fn<&EventDispatcher::TriggerEvent<>>("TriggerEvent")
      .fn<&EventDispatcher::TriggerEvent<Any>>("TriggerEvent")
      .fn<&EventDispatcher::TriggerEvent<Any, Any>>("TriggerEvent");
}

}  // namespace core
