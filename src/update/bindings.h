// Everything that this folder offers to the scripts; each subject has its own unit, bind_<subject>.cpp.
#pragma once

#include "lua/registry.h"

namespace update {

void BindUpdate(lua::Registry& registry);

void BindContentLevels(lua::Registry& registry);
void BindGameExtensions(lua::Registry& registry);

}  // namespace update
