#include "render/passes/blit_passes.h"

#include "render/frame/rendering_utils.h"

namespace render {

using namespace engine;

ColorCopyPass::ColorCopyPass(RenderPassEvent passEvent, Ref<Material> samplingMaterial)
    : _copyColorMaterial(std::move(samplingMaterial)) {
  renderPassEvent = passEvent;
  name = "ColorCopyPass";
}

void ColorCopyPass::Setup(const RTHandle& source, const RTHandle& destination, Downsampling downsampling) {
  _source = source;
  _destination = destination;
  _downsamplingMethod = downsampling;
}

void ColorCopyPass::ConfigureDescriptor(Downsampling downsampling, TargetDescriptor& descriptor,
                                        FilterMode& filterMode) {
  const int share = downsampling == Downsampling::_2xBilinear ? 2 : downsampling == Downsampling::_4xBilinear ? 4 : 1;
  descriptor.samples = 1;
  descriptor.depthBits = 0;
  descriptor.width = std::max(descriptor.width / share, 1);
  descriptor.height = std::max(descriptor.height / share, 1);
  filterMode = share == 1 ? FilterMode::Point : FilterMode::Bilinear;
}

void ColorCopyPass::OnCameraSetup(CommandBuffer& cmd, RenderingData&) {
  if (_destination.texture) cmd.SetGlobalTexture(PropertyId(_destination.texture->Name()), _destination);
}

void ColorCopyPass::Execute(RenderContext&, RenderingData& renderingData) {
  RenderingUtils::BlitTexture(renderingData.commandBuffer, _source, _destination, _copyColorMaterial.Get(), 0);
}

DepthCopyPass::DepthCopyPass(RenderPassEvent evt, Ref<Material> copyDepthMaterial, bool shouldClear, bool copiesToDepth)
    : copyToDepth(copiesToDepth), _copyDepthMaterial(std::move(copyDepthMaterial)), _shouldClear(shouldClear) {
  renderPassEvent = evt;
  name = "DepthCopyPass";
}

void DepthCopyPass::Setup(const RTHandle& source, const RTHandle& destination) {
  _source = source;
  _destination = destination;
}

void DepthCopyPass::OnCameraSetup(CommandBuffer&, RenderingData&) {
  ConfigureTarget(_destination);
  if (_shouldClear) ConfigureClear(ClearAll, {0, 0, 0, 1});
}

void DepthCopyPass::Execute(RenderContext& context, RenderingData& renderingData) {
  if (!_copyDepthMaterial) return;
  const ProfilingScope scope(context.device, "CopyDepth");
  CommandBuffer& cmd = renderingData.commandBuffer;
  const CameraData& cameraData = renderingData.cameraData;
  cmd.SetKeyword("_OUTPUT_DEPTH",
                 copyToDepth || (_destination.texture && _destination.texture->Format() == PixelFormat::None));
  const bool isUpsideDown = cameraData.IsHandleYFlipped(_source) != cameraData.IsHandleYFlipped(_destination);
  const bool isFinal = cameraData.cameraType == CameraType::Game && _destination == CameraTarget;
  const TargetDescriptor& size = cameraData.cameraTargetDescriptor;
  cmd.SetViewport(isFinal ? cameraData.pixelRect : Rect{0, 0, float(size.width), float(size.height)});
  cmd.BlitToTarget(_source, {1, isUpsideDown ? -1.0f : 1.0f}, {0, isUpsideDown ? 1.0f : 0.0f}, _copyDepthMaterial.Get(),
                   0);
}

FinalBlitPass::FinalBlitPass(RenderPassEvent evt, Ref<Material> blitMaterial) : _blitMaterial(std::move(blitMaterial)) {
  renderPassEvent = evt;
  name = "FinalBlitPass";
}

void FinalBlitPass::Setup(const RTHandle& colorHandle, const RTHandle& targetHandle) {
  _source = colorHandle;
  _cameraTargetHandle = targetHandle;
}

void FinalBlitPass::Execute(RenderContext&, RenderingData& renderingData) {
  const CameraData& cameraData = renderingData.cameraData;
  const bool coversAll = cameraData.isSceneViewCamera() || cameraData.isDefaultViewport;
  const bool isSmooth = _source.texture && _source.texture->filterMode == FilterMode::Bilinear;
  RenderingUtils::FinalBlit(renderingData.commandBuffer, cameraData, _source, _cameraTargetHandle,
                            coversAll ? LoadAction::DontCare : LoadAction::Load, StoreAction::Store,
                            _blitMaterial.Get(), isSmooth ? 1 : 0);
}

CapturePass::CapturePass(RenderPassEvent evt) {
  renderPassEvent = evt;
  name = "CapturePass";
}

void CapturePass::Execute(RenderContext& context, RenderingData& renderingData) {
  const CameraData& cameraData = renderingData.cameraData;
  context.RunCaptures(cameraData.baseCamera ? *cameraData.baseCamera : *cameraData.camera, _cameraColorHandle);
}

}  // namespace render
