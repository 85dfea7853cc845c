#include "render/bindings.h"

#include "engine/scene/component_type.h"
#include "render/detail/mini_lod_group.h"
#include "render/lights/light_2d.h"
#include "render/mini_additional_camera_data.h"

namespace render {

void RegisterComponents() {
  engine::ComponentType::Register<MiniAdditionalCameraData>("PalomiteEngine.Rendering.Mini.MiniAdditionalCameraData");
  engine::ComponentType::Register<MiniLODGroup>("PalomiteEngine.Rendering.Mini.MiniLODGroup");
  engine::ComponentType::Register<Light2D>("PalomiteEngine.Rendering.Mini.Light2D");
  engine::ComponentType::Register<ShadowCaster2D>("PalomiteEngine.Rendering.Mini.ShadowCaster2D");
  engine::ComponentType::Register<ShadowCasterGroup2D>("PalomiteEngine.Rendering.Mini.ShadowCasterGroup2D");
}

void BindRender(lua::Registry& registry) {
  RegisterComponents();
  BindCameraData(registry);
  BindQuality(registry);
}

}  // namespace render
