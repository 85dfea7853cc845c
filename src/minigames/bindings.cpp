#include "minigames/bindings.h"

#include "engine/scene/component_type.h"
#include "minigames/pinball/pin_ball_game_controller.h"
#include "minigames/pinball/pin_ball_game_prop_trigger.h"
#include "minigames/pinball/pin_ball_game_shape.h"

namespace minigames {

void RegisterComponents() {
  using engine::ComponentType;
  ComponentType::Register<PinBallGameBall>("PinBallGameBall");
  ComponentType::Register<PinBallGameController>("PinBallGameController");
  ComponentType::Register<PinBallGamePropPlusBall>("PinBallGamePropPlusBall");
  ComponentType::Register<PinBallGamePropTrigger>("PinBallGamePropTrigger");
  ComponentType::Register<PinBallGameShape>("PinBallGameShape");
}

void BindMinigames(lua::Registry& registry) {
  RegisterComponents();
  BindPinball(registry);
}

}  // namespace minigames
