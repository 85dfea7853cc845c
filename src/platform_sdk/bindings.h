// Everything that this folder offers to the scripts; each subject has its own unit, bind_<subject>.cpp.
#pragma once

#include "lua/registry.h"

namespace platform_sdk {

// Gives this folder's components the names that content and scripts call them by: needed before content loads, so
// before scripts run.
void RegisterComponents();

void BindPlatformSdk(lua::Registry& registry);

void BindHost(lua::Registry& registry);
void BindMiniGame(lua::Registry& registry);
void BindSdk(lua::Registry& registry);

}  // namespace platform_sdk
