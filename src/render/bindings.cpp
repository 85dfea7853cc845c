#include "render/bindings.h"

#include "engine/scene/component_type.h"
#include "render/detail/mini_lod_group.h"
#include "render/frame/mini_additional_camera_data.h"
#include "render/frame/mini_renderer_data.h"
#include "render/lights/light_2d.h"
#include "render/passes/pzt_render_feather.h"
#include "render/post/volume_components.h"

namespace render {

using engine::ComponentType;

void RegisterComponents() {
  ComponentType::Register<Light2D>("PalomiteEngine.Rendering.Mini.Light2D");
  ComponentType::Register<MiniAdditionalCameraData>("PalomiteEngine.Rendering.Mini.MiniAdditionalCameraData");
  ComponentType::Register<MiniAdditionalLightData>("PalomiteEngine.Rendering.Mini.MiniAdditionalLightData");
  ComponentType::Register<MiniLODGroup>("PalomiteEngine.Rendering.Mini.MiniLODGroup");
  ComponentType::Register<ShadowCaster2D>("PalomiteEngine.Rendering.Mini.ShadowCaster2D");
  ComponentType::Register<ShadowCasterGroup2D>("PalomiteEngine.Rendering.Mini.ShadowCasterGroup2D");
  ComponentType::Register<Volume>("Volume");

  engine::Assets::Register<MiniRenderPipelineAsset>();
  engine::Assets::Register<MiniRendererData>();
  engine::Assets::Register<PostProcessData>();
  engine::Assets::Register<PZTRenderFeather>();
  engine::Assets::Register<VolumeProfile>();
  RegisterVolumeComponents();
}

void BindRender(lua::Registry& registry) {
  RegisterComponents();
  BindCameraData(registry);
  BindPipeline(registry);
  BindQuality(registry);
}

}  // namespace render
