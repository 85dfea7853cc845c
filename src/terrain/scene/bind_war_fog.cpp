#include "core/script/script_paths.h"
#include "terrain/bindings.h"
#include "terrain/scene/war_fog.h"

namespace terrain {

void BindWarFog(lua::Registry& registry) {
  registry.cls<WarFog, engine::Component>(core::paths::WarFog)
      .fn<&WarFog::InitFog>("InitFog")
      .fn<&WarFog::InitFogSetCol>("InitFogSetCol")
      .fn<&WarFog::SetCameraEnabled>("SetCameraEnabled");
}

}  // namespace terrain
