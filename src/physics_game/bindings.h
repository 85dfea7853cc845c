// Everything that this folder offers to the scripts, one unit a subject.
#pragma once

#include "lua/registry.h"

namespace physics_game {

// Gives this folder's components the names that content and scripts call them by.
void RegisterComponents();

void BindPhysicsGame(lua::Registry& registry);

void BindWorld(lua::Registry& registry);
void BindBodies(lua::Registry& registry);
void BindBodyKinds(lua::Registry& registry);
void BindAnchors(lua::Registry& registry);

}  // namespace physics_game
