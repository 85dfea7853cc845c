#include "terrain/bindings.h"

#include "engine/component_type.h"
#include "terrain/scene/multi_level_bg.h"

namespace terrain {

void RegisterComponents() { engine::ComponentType::Register<MultiLevelBG>("MultiLevelBG"); }

void BindTerrain(lua::Registry& registry) {
  RegisterComponents();
  BindCameraUtils(registry);
  BindLand(registry);
}

}  // namespace terrain
