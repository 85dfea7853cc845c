#include "minigames/bindings.h"

#include "engine/scene/component_type.h"
#include "minigames/drawing/drawing_controller.h"
#include "minigames/drawing/home_terrain_renderer.h"

namespace minigames {

using engine::ComponentType;

void RegisterComponents() {
  ComponentType::Register<DrawingController>("HomeUGC.DrawingController");
  ComponentType::Register<HomeTerrainRenderer>("HomeUGC.HomeTerrainRenderer");
  ComponentType::Register<IsoGridSelector>("HomeUGC.IsoGridSelector");
  ComponentType::Register<ScreenDrawLine>("HomeUGC.ScreenDrawLine");
}

void BindMinigames(lua::Registry& registry) {
  RegisterComponents();
  BindDrawing(registry);
  BindHomeTerrain(registry);
}

}  // namespace minigames
