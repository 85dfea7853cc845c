#include "terrain/bindings.h"

#include "engine/scene/component_type.h"
#include "terrain/scene/grid_cam.h"
#include "terrain/scene/multi_level_bg.h"
#include "terrain/scene/scene_2d_nav_mesh_helper.h"
#include "terrain/scene/war_fog.h"

namespace terrain {

void RegisterComponents() {
  engine::ComponentType::Register<GridCam>("GridCam");
  engine::ComponentType::Register<MultiLevelBG>("GameEngine.MapNS.MultiLevelBG");
  engine::ComponentType::Register<Scene2DNavMeshHelper>("Scene2DNavMeshHelper");
  engine::ComponentType::Register<WarFog>("WarFog");
  engine::Assets::Register<GridMapDataAsset>();
  engine::Assets::Register<NavMeshData>();
}

void BindTerrain(lua::Registry& registry) {
  RegisterComponents();
  BindCameraUtils(registry);
  BindGridScene(registry);
  BindLand(registry);
  BindNavMesh(registry);
  BindWarFog(registry);
}

}  // namespace terrain
