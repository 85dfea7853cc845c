#include "resources/bindings.h"

namespace resources {

void BindResources(lua::Registry& registry) {
  BindResCtrl(registry);
}

}  // namespace resources
