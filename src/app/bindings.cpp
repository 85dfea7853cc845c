#include "app/bindings.h"

#include "core/script/bindings.h"
#include "platform_sdk/bindings.h"
#include "resources/bindings.h"

namespace app {

void RegisterComponents() {
  core::RegisterComponents();
  platform_sdk::RegisterComponents();
  resources::RegisterComponents();
}

void BindApp(lua::Registry& registry) {
  BindScriptFiles(registry);
  BindApplication(registry);
}

}  // namespace app
