#include "net/apm_system.h"
#include "net/apm_system_helper.h"
#include "net/bindings.h"

namespace net {

namespace {
using Text = const std::string&;
using Optional = const std::optional<std::string>&;
}  // namespace

void BindReports(lua::Registry& r) {
  r.cls<ApmSystem>("Plugins.Utils.ApmSystem")
      .fn<[](int32_t code, Optional message) { ApmSystem::Send(code, message.value_or("")); }>("Send")
      .fn<[](Text url, int32_t code, Optional message) { ApmSystem::Send(url, code, message.value_or("")); }>("Send")
      .fn<[](int32_t server, Optional user, int32_t code, Optional message, Optional file) {
        ApmSystem::Send(server, user, code, message.value_or(""), file);
      }>("Send", std::nullopt)
      .members<&ApmSystem::SetServerID, &ApmSystem::SetUID>()
      .fn<[](Optional name) { ApmSystem::SetRoleName(name.value_or("")); }>("SetRoleName")
      .fn<[](Optional geo) { ApmSystem::SetGeo(geo.value_or("")); }>("SetGeo");
  r.cls<ApmSystemHelper>("Plugins.Utils.ApmSystemHelper")
      .members<&ApmSystemHelper::AddORFilterData, &ApmSystemHelper::AddANDFilterData>();
}

}  // namespace net
