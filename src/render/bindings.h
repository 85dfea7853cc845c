// Everything that this folder offers to the scripts; each subject has its own unit, bind_<subject>.cpp.
#pragma once

#include "lua/registry.h"

namespace render {

// Gives this folder's components the names that content and scripts call them by: needed before content loads, so
// before scripts run.
void RegisterComponents();

void BindRender(lua::Registry& registry);

void BindCameraData(lua::Registry& registry);
void BindPipeline(lua::Registry& registry);
void BindQuality(lua::Registry& registry);

}  // namespace render
