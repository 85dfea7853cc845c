#include "render/bindings.h"

#include "engine/scene/component_type.h"
#include "render/frame/mini_additional_camera_data.h"
#include "render/frame/mini_renderer_data.h"
#include "render/passes/pzt_render_feather.h"
#include "render/post/volume_components.h"

namespace render {

using engine::ComponentType;

void RegisterComponents() {
  ComponentType::Register<MiniAdditionalCameraData>("PalomiteEngine.Rendering.Mini.MiniAdditionalCameraData");
  ComponentType::Register<MiniAdditionalLightData>("PalomiteEngine.Rendering.Mini.MiniAdditionalLightData");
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
}

}  // namespace render
