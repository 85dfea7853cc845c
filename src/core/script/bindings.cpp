#include "core/script/bindings.h"

namespace core {

void BindCore(lua::Registry& registry) {
  BindEngine(registry);
  BindEvents(registry);
  BindScriptHost(registry);
  BindLogging(registry);
  BindFiles(registry);
  BindTime(registry);
  BindKernelData(registry);
  BindDefinitions(registry);
  BindPlatform(registry);
  BindScriptExtensions(registry);
  BindTransformUtils(registry);
}

}  // namespace core
