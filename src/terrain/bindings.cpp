#include "terrain/bindings.h"

namespace terrain {

void BindTerrain(lua::Registry& registry) {
  BindLand(registry);
}

}  // namespace terrain
