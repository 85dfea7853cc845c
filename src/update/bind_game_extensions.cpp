#include "update/bindings.h"
#include "update/game_extensions.h"

namespace update {

void BindGameExtensions(lua::Registry& r) {
  r.cls<GameExtensions>("GameEngine.Utils.GameExtensions").members<&GameExtensions::ResetToDriver>();
}

}  // namespace update
