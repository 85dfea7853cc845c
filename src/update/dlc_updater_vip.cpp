#include "update/dlc_updater_vip.h"

#include "core/primitive_extensions.h"
#include "update/game_version_mgr.h"

namespace update {

static int32_t LocalNumber(std::string_view key) {
  return core::PrimitiveExtensions::ConvertToType<int32_t>(GameVersionMgr::Instance().GetLocalConfigValue(key).value_or(""));
}

int32_t DLCUpdaterVIP::GetCurrentDLC() { return LocalNumber("dlcVersion"); }
int32_t DLCUpdaterVIP::GetMaxDLC() { return LocalNumber("dlcMaxVersion"); }

int32_t DLCUpdaterVIP::GetMinLastTime() { return GameVersionMgr::Instance().minLastTime; }
void DLCUpdaterVIP::SetMinLastTime(int32_t value) { GameVersionMgr::Instance().minLastTime = value; }

}  // namespace update
