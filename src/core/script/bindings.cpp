#include "core/script/bindings.h"

#include "core/scene/auto_rotate.h"
#include "engine/scene/component_type.h"

namespace core {

void RegisterComponents() { engine::ComponentType::Register<AutoRotate>("AutoRotate"); }

void BindCore(lua::Registry& registry) {
  RegisterComponents();
  BindEngine(registry);
  BindEngineUi(registry);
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
