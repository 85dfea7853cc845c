#include "render/bindings.h"

#include "core/script/script_paths.h"
#include "engine/component_type.h"
#include "render/mini_additional_camera_data.h"

namespace render {

void RegisterComponents() {
  engine::ComponentType::Register<MiniAdditionalCameraData>(core::paths::MiniAdditionalCameraData);
}

void BindRender(lua::Registry& registry) {
  RegisterComponents();
  BindCameraData(registry);
}

}  // namespace render
