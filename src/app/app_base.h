// Base of the application object: turns the player's events into a fixed set of hooks and drives the modules, in order
// of registration. `CAppModule` is what a module derives from.
#pragma once

#include <memory>
#include <vector>

#include "engine/scene/component.h"

namespace app {

class CAppModule {
 public:
  virtual ~CAppModule() = default;
  virtual void Init() {}  // called by whoever registers the module, before that
  virtual void Destroy() {}
  virtual void Tick() {}
  virtual void FixedTick() {}
  virtual void LateTick() {}
};

class AppBase : public engine::Component {
 public:
  using Modules = std::vector<std::shared_ptr<CAppModule>>;

  // A module may already be registered, and one that changes need not be: a failed assertion is logged, nothing more.
  void AddModule(std::shared_ptr<CAppModule> m, bool needTick, bool needLateTick, bool needFixedTick);
  // Where it stays, the module moves to the end.
  void ChangeModule(const std::shared_ptr<CAppModule>& m, bool needTick, bool needLateTick, bool needFixedTick);
  void RemoveModule(const std::shared_ptr<CAppModule>& m);
  static bool IsModuleAlreadyExist(const Modules& list, const std::shared_ptr<CAppModule>& m);

  // For changes that the host tells by another road than the player's events.
  void HandleFocus(bool focus) { FocusProc(focus); }
  void HandlePause(bool pauseStatus) { PauseProc(pauseStatus); }

  virtual void CreateProc() {}
  virtual void BeginProc() {}
  virtual void FrameProc() {}  // before the modules
  virtual void LowMemoryProc() {}
  virtual void FocusProc(bool /*focusStatus*/) {}
  virtual void PauseProc(bool /*pauseStatus*/) {}
  virtual void QuitProc();
  // The teardown, once, on quit or with the component: ends the modules, the last registered first.
  virtual void Destroy();

  void OnCreate() final { CreateProc(); }
  void OnStart() final { BeginProc(); }
  void OnFrame() final;
  void OnFixedStep() final { Pass(_fixedTickModules, &CAppModule::FixedTick); }
  void OnLateFrame() final { Pass(_lateTickModules, &CAppModule::LateTick); }
  void OnLowMemory() final { LowMemoryProc(); }
  void OnFocus(bool focus) final { FocusProc(focus); }
  void OnPause(bool pause) final { PauseProc(pause); }
  void OnQuit() final { QuitProc(); }
  void OnDestroy() final;

 private:
  static void Pass(const Modules& modules, void (CAppModule::*step)());
  void DestroyOnce();

  Modules _allModules, _tickModules, _fixedTickModules, _lateTickModules;
  bool _isDestroy = false;
};

}  // namespace app
