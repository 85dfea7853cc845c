#include "update/dlc_updater_vip.h"

#include "update/game_version_mgr.h"
#include "update/parse_number.h"

namespace update {

static int32_t LocalNumber(std::string_view key) {
  return ParseNumber<int32_t>(GameVersionMgr::Instance().GetLocalConfigValue(key).value_or("")).value_or(0);
}

int32_t DLCUpdaterVIP::GetCurrentDLC() { return LocalNumber("dlcVersion"); }
int32_t DLCUpdaterVIP::GetMaxDLC() { return LocalNumber("dlcMaxVersion"); }

int32_t DLCUpdaterVIP::GetMinLastTime() { return GameVersionMgr::Instance().minLastTime; }
void DLCUpdaterVIP::SetMinLastTime(int32_t value) { GameVersionMgr::Instance().minLastTime = value; }

}  // namespace update
