// What the phone's SDK offers to the scripts.
#pragma once

#include "lua/registry.h"

namespace platform_sdk {

void BindSdk(lua::Registry& registry);

}  // namespace platform_sdk
