#include "resources/bindings.h"

namespace resources {

void BindResources(lua::Registry& registry) {
  BindRawImageSetter(registry);
  BindResCtrl(registry);
  BindResourcesManager(registry);
  BindSpritesAndShaders(registry);
}

}  // namespace resources
