#include "core/script/script_paths.h"
#include "update/bindings.h"
#include "update/game_extensions.h"

namespace update {

void BindGameExtensions(lua::Registry& r) {
  r.cls<GameExtensions>(core::paths::GameExtensions).fn<&GameExtensions::ResetToDriver>("ResetToDriver");
}

}  // namespace update
