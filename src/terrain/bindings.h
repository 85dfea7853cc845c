// Everything that this folder offers to the scripts; each subject has its own unit, bind_<subject>.cpp.
#pragma once

#include "lua/registry.h"

namespace terrain {

void BindTerrain(lua::Registry& registry);

void BindLand(lua::Registry& registry);

}  // namespace terrain
