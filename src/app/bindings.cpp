#include "app/bindings.h"

#include "animation_fx_sound/bindings.h"
#include "app/boot/driver.h"
#include "app/boot/umain.h"
#include "core/script/bindings.h"
#include "minigames/bindings.h"
#include "physics_game/bindings.h"
#include "platform_sdk/bindings.h"
#include "render/bindings.h"
#include "resources/bindings.h"
#include "terrain/bindings.h"
#include "ui/bindings.h"

namespace app {

void RegisterComponents() {
  animation_fx_sound::RegisterComponents();
  core::RegisterComponents();
  minigames::RegisterComponents();
  physics_game::RegisterComponents();
  platform_sdk::RegisterComponents();
  resources::RegisterComponents();
  render::RegisterComponents();
  terrain::RegisterComponents();
  ui::RegisterComponents();
  engine::ComponentType::Register<UMain>(Driver::STARTGAME_NAME);
}

void BindApp(lua::Registry& registry) {
  BindScriptFiles(registry);
  BindApplication(registry);
  BindGameLoadingView(registry);
}

}  // namespace app
