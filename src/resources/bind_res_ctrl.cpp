#include "resources/bindings.h"
#include "resources/res_ctrl.h"

namespace resources {

void BindResCtrl(lua::Registry& registry) {
  registry.cls<ResCtrl>("GameEngine.ResourcesNS.ResCtrl")
      .fn<&ResCtrl::FullGC>("FullGC")
      .fn<&ResCtrl::LuaGC>("LuaGC")
      .fn<&ResCtrl::GetResUrl>("GetResUrl")
      .fn<&ResCtrl::GetProtoData>("GetProtoData")
      .fn<&ResCtrl::SetRetryDatas>("SetRetryDatas");
}

}  // namespace resources
