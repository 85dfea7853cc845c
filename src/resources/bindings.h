// Everything that this folder offers to the scripts; each subject has its own unit, bind_<subject>.cpp.
#pragma once

#include "lua/registry.h"

namespace resources {

void BindResources(lua::Registry& registry);

void BindResCtrl(lua::Registry& registry);

}  // namespace resources
