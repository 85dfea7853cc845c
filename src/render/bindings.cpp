#include "render/bindings.h"

#include "engine/scene/component_type.h"
#include "render/mini_additional_camera_data.h"

namespace render {

void RegisterComponents() {
  engine::ComponentType::Register<MiniAdditionalCameraData>("PalomiteEngine.Rendering.Mini.MiniAdditionalCameraData");
}

void BindRender(lua::Registry& registry) {
  RegisterComponents();
  BindCameraData(registry);
}

}  // namespace render
