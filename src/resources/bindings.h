// Everything that this folder offers to the scripts; each subject has its own unit, bind_<subject>.cpp.
#pragma once

#include "lua/registry.h"

namespace resources {

// Gives this folder's components the names that content and scripts call them by: needed before content loads, so
// before scripts run.
void RegisterComponents();

void BindResources(lua::Registry& registry);

void BindRawImageSetter(lua::Registry& registry);
void BindResCtrl(lua::Registry& registry);
void BindResourcesManager(lua::Registry& registry);
void BindSpritesAndShaders(lua::Registry& registry);

}  // namespace resources
