// Elements that want the application's own frame rather than the engine's: `UGUIHelper` holds those that are enabled,
// and the application drives them through it. An element derives from `UGUIParticleGraphic` and overrides the steps it
// needs.
#pragma once

#include <vector>

#include "engine/parts.h"
#include "engine/ui/graphic.h"

namespace ui {

class UGUIParticleGraphic : public engine::Graphic {
 public:
  virtual void ExcuteUpdate() {}
  virtual void ExcuteLateUpate() {}
  virtual void ExcuteFixedUpdate() {}

  void OnEnable() override;
  void OnDisable() override;
};

class UGUIHelper {
 public:
  static UGUIHelper& instance() { return engine::Part<UGUIHelper>(); }

  void Register(UGUIParticleGraphic& particleGraphic) { _uguiParticleGraphic.emplace_back(&particleGraphic); }
  void Deregister(const UGUIParticleGraphic& particleGraphic);

  // An element that comes meanwhile is reached too.
  void ExcuteUpdate() { Excute(&UGUIParticleGraphic::ExcuteUpdate); }
  void ExcuteLateUpate() { Excute(&UGUIParticleGraphic::ExcuteLateUpate); }
  void ExcuteFixedUpdate() { Excute(&UGUIParticleGraphic::ExcuteFixedUpdate); }

 private:
  void Excute(void (UGUIParticleGraphic::*step)());
  std::vector<engine::Ref<UGUIParticleGraphic>> _uguiParticleGraphic;  // once for each registration
};

}  // namespace ui
