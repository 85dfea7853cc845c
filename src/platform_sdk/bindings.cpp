#include "platform_sdk/bindings.h"

namespace platform_sdk {

void BindPlatformSdk(lua::Registry& registry) {
  BindHost(registry);
  BindMiniGame(registry);
  BindSdk(registry);
}

}  // namespace platform_sdk
