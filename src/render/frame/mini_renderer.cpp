#include "render/frame/mini_renderer.h"

#include <algorithm>

#include "engine/graphics/render_settings.h"
#include "render/frame/render_texture_pool.h"
#include "render/frame/rendering_utils.h"

namespace render {

using namespace engine;
using Event = RenderPassEvent;

namespace {

StencilState StencilOf(const StencilStateData& data) {
  return {.enabled = data.overrideStencilState, .reference = uint8_t(data.stencilReference),
          .compare = data.stencilCompareFunction, .pass = data.passOperation, .fail = data.failOperation,
          .depthFail = data.zFailOperation};
}

RTHandle Pooled(const TargetDescriptor& descriptor, FilterMode filter, const char* name, int anisoLevel = 1) {
  return RenderTexturePool::Instance().ReAllocateRTHanldeIfNeed(descriptor, filter, WrapMode::Clamp, anisoLevel, name);
}

}  // namespace

std::shared_ptr<ScriptableRenderer> MiniRendererData::Create() { return std::make_shared<MiniRenderer>(*this); }

void MiniRendererData::OnFieldsChanged() {
  SetDirty();
  for (size_t i = 0; i < _lightBlendStyles.size(); ++i) {
    Light2DBlendStyle& style = _lightBlendStyles[i];
    style.renderTargetHandleId = "_ShapeLightTexture" + std::to_string(i);
    style.renderTargetHandle = RTHandle(style.renderTargetHandleId);
  }
}

MiniRenderer::MiniRenderer(const MiniRendererData& data)
    : ScriptableRenderer(data),
      _blitMaterial(RenderingUtils::CreateMaterial(data.rendererShaders.coreBlitPS)),
      _copyDepthMaterial(RenderingUtils::CreateMaterial(data.rendererShaders.copyDepthPS)),
      _renderingMode(data.renderingMode()),
      _mainLightShadowCasterPass(Event::BeforeRenderingShadows),
      _depthPrepass(Event::BeforeRenderingPrePasses, OpaqueQueues, data.opaqueLayerMask()),
      _colorGradingLutPass(Event::BeforeRenderingPrePasses, data.postProcessData),
      _renderOpaqueForwardPass("DrawOpaqueObjects", true, Event::BeforeRenderingOpaques, OpaqueQueues,
                               data.opaqueLayerMask()),
      _drawSkyboxPass(Event::BeforeRenderingSkybox),
      _renderTransparentForwardPass("DrawTransparentObjects", false, Event::BeforeRenderingTransparents,
                                    TransparentQueues, data.transparentLayerMask()),
      _renderEntireObjForwardPass(Event::BeforeRenderingTransparents, data.transparencySortMode(),
                                  data.transparencySortAxis(), data.entireLayerMask(),
                                  StencilOf(data.defaultStencilState())),
      _colorCopyPass(Event::AfterRenderingTransparents, _blitMaterial),
      _depthcopyPass(Event::AfterRenderingTransparents, _copyDepthMaterial, true, false),
      _onRenderObjectCallbackPass(Event::BeforeRenderingPostProcessing),
      _capturePass(Event::AfterRendering),
      _postProcessPass(Event::BeforeRenderingPostProcessing, data.postProcessData, PixelFormat::R11G11B10),
      _finalBlitPass(Event::AfterRendering + 1, _blitMaterial) {
  stripShadowsOffVariants = true;
}

MiniRenderer::~MiniRenderer() {
  _mainLightShadowCasterPass.ReleaseRenderTargets();
  RenderingUtils::Destroy(_blitMaterial);
  RenderingUtils::Destroy(_copyDepthMaterial);
}

void MiniRenderer::ReleaseRenderTargets() {
  _mainLightShadowCasterPass.ReleaseRenderTargets();
  hasReleasedRTs = true;
}

void MiniRenderer::SetupLights(RenderContext& context, RenderingData& renderingData) {
  if (_renderingMode != RenderingMode::PZTForward2D) _forwardLights.Setup(context, renderingData);
}

MiniRenderer::RenderPassInputSummary MiniRenderer::GetRenderPassInputs() const {
  RenderPassInputSummary summary;
  for (const ScriptableRenderPass* pass : activeRenderPassQueue()) {
    const bool depth = pass->input() & InputDepth;
    summary.requiresDepthTexture |= depth;
    summary.requiresDepthPrepass |=
        pass->input() & InputNormal || (depth && pass->renderPassEvent <= Event::BeforeRenderingOpaques);
    summary.requiresColorTexture |= bool(pass->input() & InputColor);
  }
  return summary;
}

bool MiniRenderer::CanCopyDepth(const CameraData& cameraData) {
  const DeviceFacts& facts = Part<GpuDevice>().facts;
  const bool isMultisampled = cameraData.cameraTargetDescriptor.samples > 1;
  if (!isMultisampled) return facts.copiesTextures || RenderingUtils::SupportsRenderTextureFormat(PixelFormat::None);
  return facts.samplesMultisampled && facts.api != GraphicsApi::OpenGles2 && facts.api != GraphicsApi::OpenGles3;
}

bool MiniRenderer::PlatformRequiresExplicitMsaaResolve() {
  const DeviceFacts& facts = Part<GpuDevice>().facts;
  return !(facts.autoResolves && facts.mobile) && facts.api != GraphicsApi::Metal;
}

bool MiniRenderer::RequiresIntermediateColorTexture(const CameraData& cameraData) {
  if (cameraData.renderType == CameraRenderType::Base && !cameraData.resolveFinalTarget) return true;
  const TargetDescriptor& target = cameraData.cameraTargetDescriptor;
  const bool needsBlit = cameraData.postProcessingEnabled ||
                         (target.samples > 1 && PlatformRequiresExplicitMsaaResolve()) || !cameraData.isDefaultViewport;
  if (cameraData.targetTexture && !cameraData.isSceneViewCamera()) return needsBlit;
  return needsBlit || cameraData.isSceneViewCamera() || cameraData.isHdrEnabled || target.dimension != 2 ||
         cameraData.captureActions || cameraData.renderScale != 1;
}

void MiniRenderer::CreateCameraRenderTarget(RenderContext& context, RenderingData& renderingData) {
  const ProfilingScope scope(context.device, "MiniRenderer.CreateCameraRenderTarget");
  CommandBuffer& cmd = renderingData.commandBuffer;
  TargetDescriptor color = renderingData.cameraData.cameraTargetDescriptor;
  color.mipMaps = color.autoMipMaps = false;
  TargetDescriptor depth = color;
  color.depthBits = 0;
  _cameraColorAttachment = Pooled(color, FilterMode::Bilinear, "_CameraTargetAttachment");
  cmd.SetGlobalTexture("_CameraTargetAttachment", _cameraColorAttachment);

  const DeviceFacts& facts = context.device.facts;
  depth.bindSamples = depth.samples >= 2 && facts.samplesMultisampled && facts.api != GraphicsApi::OpenGles2 &&
                      facts.api != GraphicsApi::OpenGles3;
  depth.format = PixelFormat::None;
  depth.depthBits = 24;
  _cameraDepthAttachment = Pooled(depth, FilterMode::Point, "_CameraDepthAttachment");
  cmd.SetGlobalTexture("_CameraDepthAttachment", _cameraDepthAttachment);
  context.Execute(cmd);
  cmd.Clear();
}

void MiniRenderer::ChooseTargets(RenderContext& context, RenderingData& renderingData, bool createColorTexture,
                                 bool createDepthTexture) {
  const CameraData& cameraData = renderingData.cameraData;
  if (cameraData.renderType == CameraRenderType::Overlay) {
    _activeCameraColorAttachment = cameraData.baseColorTarget;
    _activeCameraDepthAttachment = cameraData.baseDepthTarget;
  } else {
    const bool isIntermediate = createColorTexture || createDepthTexture;
    if (isIntermediate) CreateCameraRenderTarget(context, renderingData);
    _activeCameraColorAttachment = createColorTexture ? _cameraColorAttachment : CameraTarget;
    _activeCameraDepthAttachment = isIntermediate ? _cameraDepthAttachment : CameraTarget;
  }
  ConfigureCameraTarget(_activeCameraColorAttachment, _activeCameraDepthAttachment);
}

void MiniRenderer::Setup(RenderContext& context, RenderingData& renderingData) {
  const CameraData& cameraData = renderingData.cameraData;
  const Camera& camera = *cameraData.camera;
  const TargetDescriptor& target = cameraData.cameraTargetDescriptor;
  CommandBuffer& cmd = renderingData.commandBuffer;
  const bool isLast = cameraData.resolveFinalTarget, isOverlay = cameraData.renderType == CameraRenderType::Overlay;
  const bool isPreview = cameraData.isPreviewCamera(), isMultisampled = target.samples > 1;

  const RenderPassInputSummary inputs = GetRenderPassInputs();
  const bool prepass =
      (inputs.requiresDepthTexture && !CanCopyDepth(cameraData)) || cameraData.isSceneViewCamera() || isPreview;
  const bool createDepthTexture = (inputs.requiresDepthTexture && !prepass && !inputs.requiresDepthPrepass) || !isLast;
  bool createColorTexture = ((renderingData.renderFeatherEnable && !rendererFeatures().empty()) ||
                             inputs.requiresColorTexture || RequiresIntermediateColorTexture(cameraData)) &&
                            !isPreview;
  if (context.device.facts.api != GraphicsApi::Vulkan) createColorTexture |= createDepthTexture;
  ChooseTargets(context, renderingData, createColorTexture, createDepthTexture);

  const bool applyPost = renderingData.postProcessingEnabled && _postProcessPass.isCreated();
  const bool copyDepth = inputs.requiresDepthTexture && !prepass && createDepthTexture;
  const bool copyColor = inputs.requiresColorTexture && !isPreview;

  if (_mainLightShadowCasterPass.Setup(renderingData)) EnqueuePass(_mainLightShadowCasterPass);

  if (copyDepth || prepass) {
    TargetDescriptor depth = target;
    depth.format = PixelFormat::None;
    depth.depthBits = 24;
    depth.samples = 1;
    _depthTexture = Pooled(depth, FilterMode::Point, "_CameraDepthTexture");
    cmd.SetGlobalTexture("_CameraDepthTexture", _depthTexture);
    context.Execute(cmd);
    cmd.Clear();
  }
  if (prepass) {
    _depthPrepass.Setup(_depthTexture);
    EnqueuePass(_depthPrepass);
  }

  if (applyPost && isLast) {
    TargetDescriptor table;
    FilterMode filter;
    _colorGradingLutPass.ConfigureDescriptor(renderingData.postProcessingData, table, filter);
    _postProcessPass.colorGradingLut = Pooled(table, filter, "_InternalGradingLut", 0);
    _colorGradingLutPass.Setup(_postProcessPass.colorGradingLut);
    EnqueuePass(_colorGradingLutPass);
  }

  const StoreAction colorStore = copyColor && isMultisampled ? StoreAction::StoreAndResolve : StoreAction::Store;
  if (_renderingMode == RenderingMode::Forward) {
    _renderOpaqueForwardPass.ConfigureColorStoreAction(colorStore);
    _renderOpaqueForwardPass.ConfigureDepthStoreAction(copyColor || copyDepth || !isLast ? StoreAction::Store
                                                                                         : StoreAction::DontCare);
    const bool isCleared =
        isOverlay || HasPassUpTo(Event::BeforeRenderingOpaques,
                                 [](const ScriptableRenderPass& pass) { return !pass.overrideCameraTarget; });
    _renderOpaqueForwardPass.ConfigureClear(isCleared ? ClearNone : ClearColor, {0, 0, 0, 1});
    EnqueuePass(_renderOpaqueForwardPass);
  }

  if (camera.clearFlags == CameraClear::Skybox && !isOverlay && Part<RenderSettings>().skybox)
    EnqueuePass(_drawSkyboxPass);

  ScriptableRenderPass& transparent = _renderingMode == RenderingMode::Forward
                                          ? static_cast<ScriptableRenderPass&>(_renderTransparentForwardPass)
                                          : _renderEntireObjForwardPass;
  transparent.ConfigureColorStoreAction(colorStore);
  if (copyDepth)
    transparent.ConfigureDepthStoreAction(isMultisampled && RenderingUtils::MultisampleDepthResolveSupported()
                                              ? StoreAction::Resolve
                                              : StoreAction::Store);
  else
    transparent.ConfigureDepthStoreAction(isLast ? StoreAction::DontCare : StoreAction::Store);
  EnqueuePass(transparent);

  if (copyDepth) {
    _depthcopyPass.Setup(_activeCameraDepthAttachment, _depthTexture);
    EnqueuePass(_depthcopyPass);
  }
  if (copyColor) {
    TargetDescriptor half = target;
    FilterMode filter;
    ColorCopyPass::ConfigureDescriptor(Downsampling::_2xBilinear, half, filter);
    _afterTransColor = Pooled(half, filter, "_CameraTranparentTexture");
    _colorCopyPass.Setup(_activeCameraColorAttachment, _afterTransColor, Downsampling::_2xBilinear);
    EnqueuePass(_colorCopyPass);
  }
  EnqueuePass(_onRenderObjectCallbackPass);
  if (!isLast) return;

  const bool capture = cameraData.captureActions;
  const bool passAt600 = std::ranges::any_of(activeRenderPassQueue(), [](const ScriptableRenderPass* pass) {
    return pass->renderPassEvent == Event::AfterRenderingPostProcessing;
  });
  RTHandle finished = _activeCameraColorAttachment;
  if (applyPost) {
    TargetDescriptor descriptor = target;
    descriptor.mipMaps = descriptor.autoMipMaps = false;
    descriptor.depthBits = 0;
    _postProcessPass.BeginPostProcessFrame(descriptor);
    const bool toFinal = !capture && !passAt600;
    RTHandle destination = CameraTarget;
    if (!toFinal) {
      descriptor.samples = 1;
      // What comes after must see what the effects have made of the picture.
      destination = finished = _postProcessPass.afterPostProcessColor =
          Pooled(descriptor, FilterMode::Bilinear, "_AfterPostProcessTexture");
    }
    _postProcessPass.Setup(_activeCameraColorAttachment, destination, toFinal, _activeCameraDepthAttachment,
                           _postProcessPass.colorGradingLut);
    EnqueuePass(_postProcessPass);
  }
  if (capture) {
    _capturePass.Setup(finished);
    EnqueuePass(_capturePass);
  }
  if ((capture || passAt600 || !applyPost) && finished != CameraTarget) {
    _finalBlitPass.Setup(finished, CameraTarget);
    EnqueuePass(_finalBlitPass);
  }
}

}  // namespace render
