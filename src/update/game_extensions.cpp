#include "update/game_extensions.h"

#include "core/game_define.h"
#include "engine/player.h"
#include "update/driver_config.h"

namespace update {

void GameExtensions::ResetToDriver() {
  DriverConfig::Instance().isHotRestart = true;
  engine::Player::Current().SendMessage("HostObject", "RestartDriver");
}

void GameExtensions::CloseGame() {
  if (!core::GameDefine::PLATFORM_EDITOR) engine::Player::Current().Quit();
}

}  // namespace update
