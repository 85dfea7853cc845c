#include "ui/toolbox/ugui_helper.h"

#include <algorithm>
#include <exception>

#include "core/base_logger.h"

namespace ui {

void UGUIParticleGraphic::OnEnable() {
  Graphic::OnEnable();
  UGUIHelper::instance().Register(*this);
}

void UGUIParticleGraphic::OnDisable() {
  Graphic::OnDisable();
  UGUIHelper::instance().Deregister(*this);
}

void UGUIHelper::Deregister(const UGUIParticleGraphic& particleGraphic) {
  const auto found = std::ranges::find(_uguiParticleGraphic, &particleGraphic, &engine::Ref<UGUIParticleGraphic>::Get);
  if (found != _uguiParticleGraphic.end()) _uguiParticleGraphic.erase(found);
}

void UGUIHelper::Excute(void (UGUIParticleGraphic::*step)()) {
  for (size_t i = 0; i < _uguiParticleGraphic.size(); ++i) {
    try {
      if (UGUIParticleGraphic* graphic = _uguiParticleGraphic[i].Get()) (graphic->*step)();
    } catch (const std::exception& error) {
      core::BaseLogger::Except(error.what());
    }
  }
}

}  // namespace ui
