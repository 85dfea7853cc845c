#include "update/umain_helper.h"

#include "update/driver_config.h"
#include "update/game_updater.h"

namespace update {

int32_t UMainHelper::SwitchCdn() {
  if (!DriverConfig::urlList || DriverConfig::urlList->SwitchCdnState() != 2) return 1;
  GameUpdater::simLogRespond(1016, DriverConfig::urlList->baseUrl);
  return 0;
}

}  // namespace update
