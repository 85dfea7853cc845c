#pragma once
#include "engine/graphics/camera.h"
namespace render { struct LODGroupManager { static LODGroupManager& instance() { static LODGroupManager m; return m; } bool ShouldUpdate(const engine::Camera&) { return false; } void UpdateLODGroupStates(const engine::Camera&) {} }; }
