#include "engine/graphics/sorting_group.h"

#include "engine/graphics/render_context.h"

namespace engine {

void SortingGroup::OnEnable() { ++Part<RenderContext>()._groups; }
void SortingGroup::OnDisable() { --Part<RenderContext>()._groups; }

}  // namespace engine
