// Everything that this folder offers to the scripts; each subject has its own unit, bind_<subject>.cpp.
#pragma once

#include "lua/registry.h"

namespace ui {

// Gives this folder's components the names that content and scripts call them by: needed before content loads, so
// before scripts run.
void RegisterComponents();

void BindUi(lua::Registry& registry);

void BindBackground(lua::Registry& registry);
void BindCanvasDepth(lua::Registry& registry);
void BindCapture(lua::Registry& registry);
void BindColorControls(lua::Registry& registry);
void BindMotionGraphics(lua::Registry& registry);
void BindMovers(lua::Registry& registry);
void BindPointerBridges(lua::Registry& registry);
void BindToolbox(lua::Registry& registry);
void BindTouch(lua::Registry& registry);
void BindTouchAreas(lua::Registry& registry);
void BindViews(lua::Registry& registry);

}  // namespace ui
