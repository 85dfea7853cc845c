#include "update/bindings.h"

namespace update {

void BindUpdate(lua::Registry& registry) {
  BindContentLevels(registry);
  BindGameExtensions(registry);
}

}  // namespace update
