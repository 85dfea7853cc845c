#include "app/bindings.h"

namespace app {

void BindApp(lua::Registry& registry) {
  BindScriptFiles(registry);
  BindApplication(registry);
}

}  // namespace app
