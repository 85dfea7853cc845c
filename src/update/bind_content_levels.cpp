#include "update/bindings.h"
#include "update/dlc_updater_vip.h"

namespace update {

void BindContentLevels(lua::Registry& registry) {
  using VIP = DLCUpdaterVIP;
  registry.cls<VIP>("Halvent.HalventEngine.Base.DLCUpdaterVIP")
      .fn<&VIP::DownloadDLC>("DownloadDLC")
      .fn<&VIP::KillDLC>("KillDLC")
      .fn<&VIP::Stop>("Stop")
      .fn<&VIP::Continue>("Continue")
      .fn<&VIP::GetCurrentDLC>("GetCurrentDLC")
      .fn<&VIP::GetMaxDLC>("GetMaxDLC")
      .prop<&VIP::GetWaitFrame, &VIP::SetWaitFrame>("waitFrame")
      .prop<&VIP::GetSpeedLimit, &VIP::SetSpeedLimit>("speedLimit")
      .prop<&VIP::GetMinLastTime, &VIP::SetMinLastTime>("minLastTime")
      .prop<&VIP::loading>("loading")
      .prop<&VIP::GetDownDLC, &VIP::SetDownDLC>("downDLC")
      .prop<&VIP::GetSupportBreakPointResume, &VIP::SetSupportBreakPointResume>("supportBreakPointResume");
}

}  // namespace update
