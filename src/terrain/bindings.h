// Everything that this folder offers to the scripts; each subject has its own unit, bind_<subject>.cpp.
#pragma once

#include "lua/registry.h"

namespace terrain {

// Gives this folder's components the names that content and scripts call them by: needed before content loads, so
// before scripts run.
void RegisterComponents();

void BindTerrain(lua::Registry& registry);

void BindCameraUtils(lua::Registry& registry);
void BindGridScene(lua::Registry& registry);
void BindLand(lua::Registry& registry);
void BindNavMesh(lua::Registry& registry);
void BindWarFog(lua::Registry& registry);

}  // namespace terrain
