// Everything that this folder offers to the scripts, one unit a subject.
#pragma once

#include "lua/registry.h"

namespace minigames {

// Gives this folder's components the names that content and scripts call them by.
void RegisterComponents();

void BindMinigames(lua::Registry& registry);

void BindDrawing(lua::Registry& registry);
void BindHomeTerrain(lua::Registry& registry);
void BindPinball(lua::Registry& registry);

}  // namespace minigames
