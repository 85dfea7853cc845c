// What the hot update calls before and after a large download, for games that show something special meanwhile. This
// one doesn't.
#pragma once

#include <cstdint>

#include "engine/parts.h"
#include "engine/scene/game_object.h"

namespace app {

class GameLoadingHelper {
 public:
  static void SpecialInit(engine::GameObject* viewGO) { engine::Part<GameLoadingHelper>()._viewGO = viewGO; }
  static void SpecialDestroy() { SpecialInit(nullptr); }

  static bool NeedSpecialSet(int64_t totalBytes) { return totalBytes > 10 << 20; }
  static void SpecialVideoCheck() {}
  static void SpecialBeginSet() {}
  static void SpecialEndSet() {}

 private:
  engine::Ref<engine::GameObject> _viewGO;  // the loading screen's
};

}  // namespace app
