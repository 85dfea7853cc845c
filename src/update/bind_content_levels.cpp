#include "update/bindings.h"
#include "update/dlc_updater_vip.h"

namespace update {

void BindContentLevels(lua::Registry& registry) {
  registry.cls<DLCUpdaterVIP>("Halvent.HalventEngine.Base.DLCUpdaterVIP")
      .fn<&DLCUpdaterVIP::GetCurrentDLC>("GetCurrentDLC")
      .fn<&DLCUpdaterVIP::GetMaxDLC>("GetMaxDLC")
      .prop<&DLCUpdaterVIP::GetMinLastTime, &DLCUpdaterVIP::SetMinLastTime>("minLastTime");
}

}  // namespace update
