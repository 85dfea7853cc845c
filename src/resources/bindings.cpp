#include "resources/bindings.h"

#include "engine/scene/component_type.h"
#include "resources/pictures/raw_image_setter.h"

namespace resources {

void RegisterComponents() { engine::ComponentType::Register<RawImageSetter>("GameEngine.Utils.RawImageSetter"); }

void BindResources(lua::Registry& registry) {
  RegisterComponents();
  BindRawImageSetter(registry);
  BindResCtrl(registry);
  BindResourcesManager(registry);
  BindSpritesAndShaders(registry);
}

}  // namespace resources
