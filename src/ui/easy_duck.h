// The touch layer between the device and the game: passes on what the device reports.
#pragma once

#include <memory>

#include "engine/input.h"
#include "engine/parts.h"

namespace ui {

class EasyDuck {
 public:
  // Made on first use.
  static EasyDuck& Instance() { return engine::Part<EasyDuck>(); }
  static void DestroyInstance() { engine::CurrentParts().Take<EasyDuck>(); }

  int32_t touchCount() const { return int32_t(Touches().size()); }
  // `index` is below `touchCount`.
  const engine::Touch& GetTouch(int32_t index) const { return Touches().at(size_t(index)); }

 private:
  static const std::vector<engine::Touch>& Touches() { return engine::Part<engine::Input>().touches; }
};

}  // namespace ui
