// Everything that this folder offers to the scripts, one unit a subject.
#pragma once

#include "lua/registry.h"

namespace app {

// The components of all folders get the names that content and scripts call them by.
void RegisterComponents();

void BindApp(lua::Registry& registry);

void BindScriptFiles(lua::Registry& registry);
void BindApplication(lua::Registry& registry);
void BindGameLoadingView(lua::Registry& registry);

}  // namespace app
