#include "terrain/bindings.h"
#include "terrain/scene/war_fog.h"

namespace terrain {

void BindWarFog(lua::Registry& registry) {
  registry.cls<WarFog, engine::Component>()
      .members<&WarFog::InitFog, &WarFog::InitFogSetCol, &WarFog::SetCameraEnabled>();
}

}  // namespace terrain
