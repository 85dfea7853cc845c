#include "update/bindings.h"
#include "update/game/dlc_updater_vip.h"

namespace update {

void BindContentLevels(lua::Registry& registry) {
  using VIP = DLCUpdaterVIP;
  registry.cls<VIP>("Halvent.HalventEngine.Base.DLCUpdaterVIP")
      .members<&VIP::DownloadDLC, &VIP::KillDLC, &VIP::Stop, &VIP::Continue, &VIP::GetCurrentDLC, &VIP::GetMaxDLC>()
      .prop<&VIP::GetWaitFrame, &VIP::SetWaitFrame>("waitFrame")
      .prop<&VIP::GetSpeedLimit, &VIP::SetSpeedLimit>("speedLimit")
      .prop<&VIP::GetMinLastTime, &VIP::SetMinLastTime>("minLastTime")
      .prop<&VIP::loading>("loading")
      .prop<&VIP::GetDownDLC, &VIP::SetDownDLC>("downDLC")
      .prop<&VIP::GetSupportBreakPointResume, &VIP::SetSupportBreakPointResume>("supportBreakPointResume");
}

}  // namespace update
