// How deep game objects may stand inside each other: walks over a tree call themselves. For those who put one below
// another.
#pragma once

#include "engine/engine_fwd.h"

namespace engine {

// Whether the tree stays shallow enough with `added`, and all below it, under `parent`; else an error line says it.
bool HasRoomBelow(const Transform& parent, const Transform& added);

}  // namespace engine
