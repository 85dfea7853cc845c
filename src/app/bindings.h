// Everything that this folder offers to the scripts, one unit a subject.
#pragma once

#include "lua/registry.h"

namespace app {

void BindApp(lua::Registry& registry);

void BindScriptFiles(lua::Registry& registry);
void BindApplication(lua::Registry& registry);

}  // namespace app
