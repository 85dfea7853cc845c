#include "render/passes/draw_passes.h"

#include "render/frame/rendering_utils.h"
#include "render/tools/debug_handler.h"

namespace render {

using namespace engine;

namespace {

void Run(RenderContext& context, CommandBuffer& commands) {
  context.Execute(commands);
  commands.Clear();
}

void SetScaleBias(CommandBuffer& cmd, const CameraData& cameraData) {
  cmd.SetGlobalVector(ShaderPropertyId::scaleBiasRt,
                      cameraData.IsCameraProjectionMatrixFlipped() ? Vector4{-1, 1, -1, 1} : Vector4{1, 0, 1, 1});
}

DrawSettings SettingsFor(std::vector<std::string> tags, RenderQueueRange range, uint32_t layerMask, unsigned sorting) {
  DrawSettings settings = RenderingUtils::CreateDrawingSettings(std::move(tags), sorting);
  settings.firstQueue = range.first;
  settings.lastQueue = range.last;
  settings.layerMask = layerMask;
  return settings;
}

}  // namespace

void DrawVisibleObjects(RenderContext& context, RenderingData& renderingData, const DrawSettings& settings) {
  if (DebugHandler* handler = ScriptableRenderPass::GetActiveDebugHandler(renderingData))
    handler->DrawWithDebugRenderState(
        context, renderingData.commandBuffer, settings,
        [&](const DebugHandler::RenderSetup&) { context.DrawRenderers(renderingData.cullResults, settings); });
  else
    context.DrawRenderers(renderingData.cullResults, settings);
}

DrawObjectsPass::DrawObjectsPass(const char* profilerTag, bool opaque, RenderPassEvent evt, RenderQueueRange range,
                                 uint32_t layerMask, std::vector<std::string> shaderTagIds)
    : _profilerTag(profilerTag),
      _isOpaque(opaque),
      _settings(SettingsFor(std::move(shaderTagIds), range, layerMask, SortTransparent)) {
  renderPassEvent = evt;
  name = "DrawObjectsPass";
}

void DrawObjectsPass::Execute(RenderContext& context, RenderingData& renderingData) {
  const ProfilingScope scope(context.device, _profilerTag);
  CommandBuffer& cmd = renderingData.commandBuffer;
  cmd.SetGlobalVector("_DrawObjectPassData", {0, 0, 0, _isOpaque ? 1.0f : 0.0f});
  SetScaleBias(cmd, renderingData.cameraData);
  Run(context, cmd);
  if (_isOpaque) _settings.sorting = renderingData.cameraData.defaultOpaqueSortFlags;
  DrawVisibleObjects(context, renderingData, _settings);
}

DrawEntireObjectsPass::DrawEntireObjectsPass(RenderPassEvent passEvent, TransparencySortMode sortMode, Vector3 sortAxis,
                                             uint32_t layerMask, const StencilState& stencilState)
    : _sortMode(sortMode), _settings(SettingsFor(ForwardTags, AllQueues, layerMask, SortTransparent | SortByPriority)) {
  renderPassEvent = passEvent;
  name = "DrawEntireObjectsPass";
  _settings.axis = sortAxis;
  if (stencilState.enabled) _settings.stencil = stencilState;
}

void DrawEntireObjectsPass::Execute(RenderContext& context, RenderingData& renderingData) {
  SetScaleBias(renderingData.commandBuffer, renderingData.cameraData);
  Run(context, renderingData.commandBuffer);
  _settings.metric = _sortMode == TransparencySortMode::Default        ? std::nullopt
                     : _sortMode == TransparencySortMode::Perspective  ? std::optional(DistanceMetric::Perspective)
                     : _sortMode == TransparencySortMode::Orthographic ? std::optional(DistanceMetric::Orthographic)
                                                                       : std::optional(DistanceMetric::CustomAxis);
  DrawVisibleObjects(context, renderingData, _settings);
}

DepthOnlyPass::DepthOnlyPass(RenderPassEvent evt, RenderQueueRange range, uint32_t layerMask)
    : _settings(SettingsFor({"DepthOnly"}, range, layerMask, SortTransparent)) {
  renderPassEvent = evt;
  name = "DepthOnlyPass";
}

void DepthOnlyPass::OnCameraSetup(CommandBuffer&, RenderingData&) {
  ConfigureTarget(_destination);
  ConfigureClear(ClearAll, {0, 0, 0, 1});
}

void DepthOnlyPass::Execute(RenderContext& context, RenderingData& renderingData) {
  const ProfilingScope scope(context.device, "DepthPrepass");
  _settings.sorting = renderingData.cameraData.defaultOpaqueSortFlags;
  context.DrawRenderers(renderingData.cullResults, _settings);
}

DrawSkyboxPass::DrawSkyboxPass(RenderPassEvent evt) {
  renderPassEvent = evt;
  name = "DrawSkyboxPass";
}

void DrawSkyboxPass::Execute(RenderContext& context, RenderingData& renderingData) {
  const DebugHandler* handler = GetActiveDebugHandler(renderingData);
  if (!handler || !handler->IsScreenClearNeeded()) context.DrawSkybox(*renderingData.cameraData.camera);
}

InvokeOnRenderObjectCallbackPass::InvokeOnRenderObjectCallbackPass(RenderPassEvent evt) {
  renderPassEvent = evt;
  name = "InvokeOnRenderObjectCallbackPass";
}

void InvokeOnRenderObjectCallbackPass::Execute(RenderContext& context, RenderingData& renderingData) {
  context.InvokeObjectCallbacks(*renderingData.cameraData.camera);
}

}  // namespace render
