// Hosts for routines of classes that are no components: one persistent object whose named children, the cores, each
// run a family of routines that can be stopped by itself. In use: "MainCoroutine" (whoever names none), "ResManager"
// and "Shader". Plug-in code takes `BaseCoroutineHelper`, game code `CoroutineHelper`; the host is the same.
#pragma once

#include <concepts>
#include <functional>
#include <map>
#include <string>
#include <string_view>

#include "engine/scene/component.h"

namespace core {

class BaseCoroutineHelper {
 public:
  class CoroutineCore : public engine::Component {};

  static constexpr std::string_view COROUTINEHELPER_GONAME = "CoroutineHelper";
  static constexpr std::string_view DEFAULT_COROUTINEHELPER = "MainCoroutine";

  static BaseCoroutineHelper& Instance();
  // Stops every routine. The next `Instance` is a fresh host.
  static void ReleaseInstance();

  // The core is made on first use. A coroutine lambda with captures is passed as a callable.
  template <class R>
  requires(std::same_as<R, engine::Routine> ||
           std::convertible_to<R, std::function<engine::Routine()>>) engine::RoutineHandle
      StartCoroutine(std::string_view coreName, R routine) {
    return GetOrCreateCoroutineCore(coreName).StartRoutine(std::move(routine));
  }
  template <class R>
  engine::RoutineHandle StartCoroutine(R routine) {
    return StartCoroutine(DEFAULT_COROUTINEHELPER, std::move(routine));
  }
  // Leaves routines of other cores alone.
  void StopCoroutine(std::string_view coreName, const engine::RoutineHandle& routine);
  void StopCoroutine(const engine::RoutineHandle& routine) { StopCoroutine(DEFAULT_COROUTINEHELPER, routine); }

  CoroutineCore* GetCoroutineCore(std::string_view coreName) const;
  CoroutineCore& GetOrCreateCoroutineCore(std::string_view coreName);
  CoroutineCore& CreateCoroutineCore(std::string_view coreName);

  void Destroy();

  BaseCoroutineHelper();

 private:
  engine::Ref<engine::GameObject> _coroutineHelperObj;
  std::map<std::string, engine::Ref<CoroutineCore>, std::less<>> _cores;
};

class CoroutineHelper {
 public:
  static BaseCoroutineHelper& Instance() { return BaseCoroutineHelper::Instance(); }
  static void ReleaseInstance() { BaseCoroutineHelper::ReleaseInstance(); }
};

}  // namespace core
