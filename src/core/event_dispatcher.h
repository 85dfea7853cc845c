// The event bus: whoever raises a named event and whoever listens don't know each other. Everybody uses the one global
// bus behind `EventDispatcher`; main thread only.
//
// Native listeners are callbacks of one parameter list per name, up to four parameters; scripts reach those whose
// parameters are all `lua::Any`. Script listeners are apart from them: `TriggerEvent` never reaches these,
// `TriggerLuaEvent` nothing else.
#pragma once

#include <map>
#include <memory>
#include <stdexcept>
#include <string>
#include <string_view>
#include <typeinfo>
#include <vector>

#include "core/game_logger.h"
#include "engine/callback.h"
#include "engine/parts.h"
#include "lua/any.h"

namespace core {

// A listener or a raise doesn't match what the name holds.
class EventException : public std::runtime_error {
 public:
  using std::runtime_error::runtime_error;
};

class EventController {
 public:
  // The native listeners of one name.
  struct Listeners {
    explicit Listeners(const std::type_info& kind) : kind(kind) {}
    virtual ~Listeners() = default;
    const std::type_info& kind;  // void(parameters...)
  };
  using Router = std::map<std::string, std::unique_ptr<Listeners>, std::less<>>;

  // Throws EventException when the name holds listeners of another kind. Added twice, a listener is called twice.
  template <class... A>
  void AddEventListener(std::string_view name, engine::Callback<void(A...)> listener) {
    static_assert(sizeof...(A) <= 4);
    if (!listener) return;
    auto& held = _router.try_emplace(std::string(name)).first->second;
    if (!held) held = std::make_unique<ListenersOf<A...>>();
    if (held->kind != typeid(void(A...))) FailToAdd(name, held->kind, typeid(void(A...)));
    static_cast<ListenersOf<A...>&>(*held).list.Add(std::move(listener));
  }
  // Removes the last equal one. Throws as above.
  template <class... A>
  void RemoveEventListener(std::string_view name, const engine::Callback<void(A...)>& listener) {
    const auto found = _router.find(name);
    if (found == _router.end()) return;
    if (found->second->kind != typeid(void(A...))) FailToRemove(name, found->second->kind, typeid(void(A...)));
    auto& list = static_cast<ListenersOf<A...>&>(*found->second).list;
    list.Remove(listener);
    if (list.Empty()) _router.erase(found);
  }
  // The arguments' types must be exactly the listeners' parameters, else EventException. What a listener throws is
  // logged. Without arguments, free functions are passed over: such events are for listeners with a receiver.
  template <class... A>
  void TriggerEvent(std::string_view name, const A&... arguments) {
    const auto found = _router.find(name);
    if (found == _router.end()) return;
    if (found->second->kind != typeid(void(A...))) FailToTrigger(name);
    const auto listeners = static_cast<ListenersOf<A...>&>(*found->second).list.Snapshot();
    for (const auto& listener : *listeners) {
      if (sizeof...(A) == 0 && !listener.HasReceiver()) continue;
      try {
        listener(arguments...);
      } catch (const std::exception& failure) {
        GameLogger::Except(failure);
      }
    }
  }

  // Changes to script listeners wait for the next `UpdateLuaEvent` or the next raise of that event, whichever comes
  // first. The same function with the same self counts once. Without a function nothing is added, and an error logged.
  void AddEventLuaListener(std::string_view name, lua::Function function, lua::Any self = {});
  // Without a function: all listeners of the name.
  void RemoveEventLuaListener(std::string_view name, lua::Function function, lua::Any self = {});
  // Calls f(self, a1, a2), without self and a2 where they are nil. What a script raises is logged.
  void TriggerLuaEvent(std::string_view name, const lua::Any& a1 = {}, const lua::Any& a2 = {});
  void UpdateLuaEvent();
  void RemoveAllEventLuaListener();

  void MarkAsPermanent(std::string name) { _permanentEvents.push_back(std::move(name)); }
  // Forgets every name that has native listeners and isn't permanent, with its script listeners.
  void Cleanup();

  const Router& TheRouter() const { return _router; }

 private:
  template <class... A>
  struct ListenersOf final : Listeners {
    ListenersOf() : Listeners(typeid(void(A...))) {}
    engine::CallbackList<void(A...)> list;
  };
  // A script listener, or the wish to add or remove one.
  struct LuaEventPushInfo {
    lua::Function call_back;
    lua::Any lua_self;
    bool is_add;
    friend bool operator==(const LuaEventPushInfo& a, const LuaEventPushInfo& b) {
      return a.call_back && b.call_back && a.call_back == b.call_back && a.lua_self == b.lua_self;
    }
  };
  using LuaListeners = std::vector<LuaEventPushInfo>;

  [[noreturn]] static void FailToAdd(std::string_view name, const std::type_info& held, const std::type_info& offered);
  [[noreturn]] static void FailToRemove(std::string_view name, const std::type_info& held,
                                        const std::type_info& offered);
  [[noreturn]] static void FailToTrigger(std::string_view name);
  void PushLuaListener(std::string_view name, LuaEventPushInfo change);
  void doPushLuaListener(std::string_view name);

  Router _router;
  std::vector<std::string> _permanentEvents;
  // A raise walks the list that it found; a change replaces a list that is being walked.
  std::map<std::string, std::shared_ptr<LuaListeners>, std::less<>> _luaRouter;
  std::map<std::string, LuaListeners, std::less<>> _delayLuaRouter;
  std::vector<std::string> _dirtyList;
};

class EventDispatcher {
 public:
  template <class... A>
  static void AddEventListener(std::string_view name, engine::Callback<void(A...)> listener) {
    Bus().AddEventListener(name, std::move(listener));
  }
  template <class... A>
  static void RemoveEventListener(std::string_view name, const engine::Callback<void(A...)>& listener) {
    Bus().RemoveEventListener(name, listener);
  }
  template <class... A>
  static void TriggerEvent(std::string_view name, const A&... arguments) {
    Bus().TriggerEvent(name, arguments...);
  }
  static void AddEventLuaListener(std::string_view name, lua::Function function, lua::Any self = {}) {
    Bus().AddEventLuaListener(name, std::move(function), std::move(self));
  }
  static void RemoveEventLuaListener(std::string_view name, lua::Function function, lua::Any self = {}) {
    Bus().RemoveEventLuaListener(name, std::move(function), std::move(self));
  }
  static void TriggerLuaEvent(std::string_view name, const lua::Any& a1 = {}, const lua::Any& a2 = {}) {
    Bus().TriggerLuaEvent(name, a1, a2);
  }
  static void UpdateLuaEvent() { Bus().UpdateLuaEvent(); }
  static void RemoveAllEventLuaListener() { Bus().RemoveAllEventLuaListener(); }
  static void MarkAsPermanent(std::string name) { Bus().MarkAsPermanent(std::move(name)); }
  static void Cleanup() { Bus().Cleanup(); }
  static const EventController::Router& TheRouter() { return Bus().TheRouter(); }

 private:
  static EventController& Bus() { return engine::Part<EventController>(); }
};

}  // namespace core
