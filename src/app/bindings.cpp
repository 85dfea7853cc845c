#include "app/bindings.h"

namespace app {

void BindApp(lua::Registry& registry) {
  BindScriptFiles(registry);
}

}  // namespace app
