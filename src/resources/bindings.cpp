#include "resources/bindings.h"

#include "core/script/script_paths.h"
#include "engine/component_type.h"
#include "resources/raw_image_setter.h"

namespace resources {

void RegisterComponents() { engine::ComponentType::Register<RawImageSetter>(core::paths::RawImageSetter); }

void BindResources(lua::Registry& registry) {
  RegisterComponents();
  BindRawImageSetter(registry);
  BindResCtrl(registry);
  BindResourcesManager(registry);
  BindSpritesAndShaders(registry);
}

}  // namespace resources
