// Everything that this folder offers to the scripts. Each subject has its own unit, bind_<subject>.cpp; the list is
// spelled out, since a static library would drop units that register themselves.
#pragma once

#include "lua/registry.h"

namespace core {

// Gives this folder's components the names that content and scripts call them by: needed before content loads, so
// before scripts run.
void RegisterComponents();

void BindCore(lua::Registry& registry);

void BindEngine(lua::Registry& registry);
void BindEngineUi(lua::Registry& registry);
void BindEvents(lua::Registry& registry);
void BindScriptHost(lua::Registry& registry);
void BindLogging(lua::Registry& registry);
void BindFiles(lua::Registry& registry);
void BindTime(lua::Registry& registry);
void BindKernelData(lua::Registry& registry);
void BindDefinitions(lua::Registry& registry);
void BindPlatform(lua::Registry& registry);
void BindScriptExtensions(lua::Registry& registry);
void BindTransformUtils(lua::Registry& registry);

}  // namespace core
