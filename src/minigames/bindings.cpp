#include "minigames/bindings.h"

#include "engine/scene/component_type.h"
#include "minigames/drawing/drawing_controller.h"
#include "minigames/drawing/home_terrain_renderer.h"
#include "minigames/pinball/pin_ball_game_controller.h"
#include "minigames/pinball/pin_ball_game_prop_trigger.h"
#include "minigames/pinball/pin_ball_game_shape.h"

namespace minigames {

using engine::ComponentType;

void RegisterComponents() {
  ComponentType::Register<DrawingController>("HomeUGC.DrawingController");
  ComponentType::Register<HomeTerrainRenderer>("HomeUGC.HomeTerrainRenderer");
  ComponentType::Register<IsoGridSelector>("HomeUGC.IsoGridSelector");
  ComponentType::Register<ScreenDrawLine>("HomeUGC.ScreenDrawLine");
  ComponentType::Register<PinBallGameBall>("PinBallGameBall");
  ComponentType::Register<PinBallGameController>("PinBallGameController");
  ComponentType::Register<PinBallGamePropPlusBall>("PinBallGamePropPlusBall");
  ComponentType::Register<PinBallGamePropTrigger>("PinBallGamePropTrigger");
  ComponentType::Register<PinBallGameShape>("PinBallGameShape");
}

void BindMinigames(lua::Registry& registry) {
  RegisterComponents();
  BindDrawing(registry);
  BindHomeTerrain(registry);
  BindPinball(registry);
}

}  // namespace minigames
