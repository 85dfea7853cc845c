#include "render/post/color_grading_lut_pass.h"

#include "engine/scene/game_object.h"
#include "render/frame/rendering_utils.h"
#include "render/post/color_utilities.h"

namespace render {

using namespace engine;

ColorGradingLutPass::ColorGradingLutPass(RenderPassEvent evt, const Ref<PostProcessData>& data)
    : _lutBuilderLdr(data ? RenderingUtils::CreateMaterial(data->lutBuilderLdrPS) : nullptr),
      _lutBuilderHdr(data ? RenderingUtils::CreateMaterial(data->lutBuilderHdrPS) : nullptr),
      _hdrLutFormat(RenderingUtils::SupportsRenderTextureFormat(PixelFormat::RGBAHalf)    ? PixelFormat::RGBAHalf
                    : RenderingUtils::SupportsRenderTextureFormat(PixelFormat::R11G11B10) ? PixelFormat::R11G11B10
                                                                                          : PixelFormat::RGBA32) {
  renderPassEvent = evt;
  name = "ColorGradingLutPass";
}

ColorGradingLutPass::~ColorGradingLutPass() {
  RenderingUtils::Destroy(_lutBuilderLdr);
  RenderingUtils::Destroy(_lutBuilderHdr);
  for (BakedCurve& baked : _curves) GameObject::DestroyNow(baked.texture.Get());
}

void ColorGradingLutPass::ConfigureDescriptor(const PostProcessingData& settings, TargetDescriptor& descriptor,
                                              FilterMode& filterMode) const {
  const bool isHdr = settings.gradingMode == ColorGradingMode::HighDynamicRange;
  descriptor = {.width = settings.lutSize * settings.lutSize, .height = settings.lutSize,
                .format = isHdr ? _hdrLutFormat : PixelFormat::RGBA32};
  filterMode = FilterMode::Bilinear;
}

Texture* ColorGradingLutPass::Bake(const TextureCurve& curve, size_t place) {
  constexpr int Steps = 128;
  BakedCurve& baked = _curves[place];
  if (baked.texture && baked.curve == curve) return baked.texture.Get();
  baked.curve = curve;
  if (!baked.texture) baked.texture = &Assets::Create<Texture>("curve", Steps, 1);
  for (int i = 0; i < Steps; ++i) {
    const float value = std::clamp(curve.Evaluate(float(i) / Steps), 0.0f, 1.0f);
    const auto byte = uint8_t(value * 255 + 0.5f);
    baked.texture->Set(i, 0, {byte, byte, byte, 255});
  }
  return baked.texture.Get();
}

void ColorGradingLutPass::Execute(RenderContext& context, RenderingData& renderingData) {
  const ProfilingScope scope(context.device, "ColorGraidngLut");
  const VolumeStack& volumes = VolumeManager::Instance().Current();
  const bool isHdr = renderingData.postProcessingData.gradingMode == ColorGradingMode::HighDynamicRange;
  const Ref<Material>& builder = isHdr ? _lutBuilderHdr : _lutBuilderLdr;
  if (!builder) return;
  Material& material = *builder;

  const float height = float(renderingData.postProcessingData.lutSize), width = height * height;
  material.SetVector("_Lut_Params", {height, 0.5f / width, 0.5f / height, height / (height - 1)});

  const auto& balance = volumes.Get<WhiteBalance>();
  material.SetVector("_ColorBalance", colors::WhiteBalance(balance.temperature.value, balance.tint.value));
  const auto& adjust = volumes.Get<ColorAdjustments>();
  material.SetColor("_ColorFilter", colors::ToLinear(adjust.colorFilter.value));
  const auto& mixer = volumes.Get<ChannelMixer>();
  const auto share = [](const FloatParameter& r, const FloatParameter& g, const FloatParameter& b) {
    return Vector4{r.value / 100, g.value / 100, b.value / 100, 0};
  };
  material.SetVector("_ChannelMixerRed", share(mixer.redOutRedIn, mixer.redOutGreenIn, mixer.redOutBlueIn));
  material.SetVector("_ChannelMixerGreen", share(mixer.greenOutRedIn, mixer.greenOutGreenIn, mixer.greenOutBlueIn));
  material.SetVector("_ChannelMixerBlue", share(mixer.blueOutRedIn, mixer.blueOutGreenIn, mixer.blueOutBlueIn));
  material.SetVector("_HueSatCon", {adjust.hueShift.value / 360, adjust.saturation.value / 100 + 1,
                                    adjust.contrast.value / 100 + 1, 0});
  const auto& wheels = volumes.Get<LiftGammaGain>();
  material.SetVector("_Lift", colors::Lift(wheels.lift.value));
  material.SetVector("_Gamma", colors::Gamma(wheels.gamma.value));
  material.SetVector("_Gain", colors::Gain(wheels.gain.value));
  const auto& tones = volumes.Get<ShadowsMidtonesHighlights>();
  material.SetVector("_Shadows", colors::Tone(tones.shadows.value));
  material.SetVector("_Midtones", colors::Tone(tones.midtones.value));
  material.SetVector("_Highlights", colors::Tone(tones.highlights.value));
  material.SetVector("_ShaHiLimits", {tones.shadowsStart.value, tones.shadowsEnd.value, tones.highlightsStart.value,
                                      tones.highlightsEnd.value});
  const auto& split = volumes.Get<SplitToning>();
  const auto [shadows, highlights] =
      colors::SplitToning(split.shadows.value, split.highlights.value, split.balance.value);
  material.SetVector("_SplitShadows", shadows);
  material.SetVector("_SplitHighlights", highlights);

  const auto& curves = volumes.Get<ColorCurves>();
  size_t place = 0;
  for (const auto& [id, curve] : {std::pair{"_CurveMaster", &curves.master}, {"_CurveRed", &curves.red},
                                  {"_CurveGreen", &curves.green}, {"_CurveBlue", &curves.blue},
                                  {"_CurveHueVsHue", &curves.hueVsHue}, {"_CurveHueVsSat", &curves.hueVsSat},
                                  {"_CurveLumVsSat", &curves.lumVsSat}, {"_CurveSatVsSat", &curves.satVsSat}})
    material.SetTexture(id, Bake(curve->value, place++));

  if (isHdr) {
    material.keywords.clear();
    const TonemappingMode mode = volumes.Get<Tonemapping>().mode.value;
    if (mode == TonemappingMode::Neutral) material.SetKeyword(ShaderKeywordStrings::tonemapNeutral, true);
    if (mode == TonemappingMode::ACES) material.SetKeyword(ShaderKeywordStrings::tonemapACES, true);
  }
  RenderingUtils::BlitTexture(renderingData.commandBuffer, {}, _internalLut, &material, 0);
}

}  // namespace render
