// Everything that this folder offers to the scripts; each subject has its own unit, bind_<subject>.cpp.
#pragma once

#include "lua/registry.h"

namespace resources {

void BindResources(lua::Registry& registry);

void BindRawImageSetter(lua::Registry& registry);
void BindResCtrl(lua::Registry& registry);
void BindResourcesManager(lua::Registry& registry);
void BindSpritesAndShaders(lua::Registry& registry);

}  // namespace resources
