#include "render/passes/pzt_render_feather.h"

#include "render/frame/rendering_utils.h"
#include "render/frame/scriptable_renderer.h"
#include "render/post/volume_components.h"

namespace render {

using namespace engine;

void PZTGlobalSetPass::Execute(RenderContext&, RenderingData& renderingData) {
  CameraData view = renderingData.cameraData;
  const Rect& pixels = view.pixelRect;
  view._projectionMatrix =
      Matrix4x4::Perspective(cameraFieldOfView(), pixels.height > 0 ? pixels.width / pixels.height : 1,
                             std::max(view.camera->nearClipPlane, 0.03f), view.camera->farClipPlane);
  CommandBuffer& cmd = renderingData.commandBuffer;
  cmd.SetGlobalMatrix(ShaderPropertyId::ovrrideViewAndProjectionMatrix,
                      view.GetGPUProjectionMatrix(view.IsCameraProjectionMatrixFlipped()) * view.GetViewMatrix());
  cmd.SetGlobalVector(ShaderPropertyId::gridMapBoundary, gridMapBoundary());
  cmd.SetGlobalMatrix(ShaderPropertyId::worldToTileGridLocalMatrix, globalToGridMapLocal());
  if (gridMapGlobalMask()) cmd.SetGlobalTexture(ShaderPropertyId::gridMapGlobalMask, gridMapGlobalMask());
}

PZTDrawPass::PZTDrawPass(const char* passName, RenderPassEvent evt, const PZTRendererFeaturesSettings::Pass& settings,
                         std::vector<std::string> shaderTagIds)
    : _enabled(settings.enabled),
      _settings(RenderingUtils::CreateDrawingSettings(std::move(shaderTagIds), SortTransparent)) {
  renderPassEvent = evt;
  name = passName;
  _settings.firstQueue = TransparentQueues.first;
  _settings.lastQueue = TransparentQueues.last;
  _settings.layerMask = settings.layerMask;
}

void PZTDrawPass::Execute(RenderContext& context, RenderingData& renderingData) {
  DrawVisibleObjects(context, renderingData, _settings);
}

bool PZTDrawAfterTransPass::Setup(const RenderingData& renderingData) {
  const auto& volume = VolumeManager::Instance().Current().Get<PZTForwardRenderConfig>();
  const bool isWanted = renderingData.cameraData.renderType == CameraRenderType::Base && _enabled &&
                        volume.state.value && volume.drawAfterTransparent.value;
  ConfigureInput(isWanted && volume.requireTransparentTexture.value ? InputColor : InputNone);
  return isWanted;
}

bool PZTDrawSceneUIPass::Setup(const RenderingData& renderingData) const {
  const CameraData& cameraData = renderingData.cameraData;
  if (cameraData.isSceneViewCamera() || cameraData.isPreviewCamera()) return true;
  const auto& volume = VolumeManager::Instance().Current().Get<PZTForwardRenderConfig>();
  return cameraData.renderType == CameraRenderType::Base && _enabled && volume.state.value && volume.drawSceneUI.value;
}

void PZTRenderFeather::Create() {
  _globalSetPass = std::make_unique<PZTGlobalSetPass>(settings.globalSetSettings.enabled);
  _spineExtraPass = std::make_unique<PZTSpineExtraPass>(settings.drawSpineExtraSettings);
  _drawAfterTransPass = std::make_unique<PZTDrawAfterTransPass>(settings.drawAfterTransSettings);
  _drawSceneUIPass = std::make_unique<PZTDrawSceneUIPass>(settings.drawSceneUISettings);
}

void PZTRenderFeather::AddRenderPasses(ScriptableRenderer& renderer, RenderingData& renderingData) {
  if (_globalSetPass->Setup()) renderer.EnqueuePass(*_globalSetPass);
  if (_spineExtraPass->Setup()) renderer.EnqueuePass(*_spineExtraPass);
  if (_drawAfterTransPass->Setup(renderingData)) renderer.EnqueuePass(*_drawAfterTransPass);
  if (_drawSceneUIPass->Setup(renderingData)) renderer.EnqueuePass(*_drawSceneUIPass);
}

}  // namespace render
