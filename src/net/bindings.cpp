#include "net/bindings.h"

namespace net {

void BindNet(lua::Registry& registry) {
  BindSocketClient(registry);
  BindReports(registry);
  BindHttpRequest(registry);
}

}  // namespace net
