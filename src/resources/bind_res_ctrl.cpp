#include "resources/bindings.h"
#include "resources/res_ctrl.h"

namespace resources {

void BindResCtrl(lua::Registry& registry) {
  registry.cls<ResCtrl>("GameEngine.ResourcesNS.ResCtrl")
      .members<&ResCtrl::FullGC, &ResCtrl::LuaGC, &ResCtrl::GetResUrl, &ResCtrl::GetProtoData,
               &ResCtrl::SetRetryDatas>();
}

}  // namespace resources
