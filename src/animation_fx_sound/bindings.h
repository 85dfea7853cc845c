// Everything that this folder offers to the scripts, one unit a subject.
#pragma once

#include "lua/registry.h"

namespace animation_fx_sound {

// Gives this folder's components the names that content and scripts call them by.
void RegisterComponents();

void BindAnimationFxSound(lua::Registry& registry);

void BindAnimator(lua::Registry& registry);
void BindBones(lua::Registry& registry);
void BindEffects(lua::Registry& registry);
void BindSound(lua::Registry& registry);
void BindTimeline(lua::Registry& registry);

}  // namespace animation_fx_sound
