// The description of the game's renderer: how it draws, what each of its passes sees, and the shaders that it needs.
// After a change the pipeline makes a new renderer of it.
#pragma once

#include "render/frame/mini_render_pipeline_asset.h"
#include "render/passes/draw_passes.h"

namespace render {

// Forward draws solid things, then see-through ones; the others draw all in one go, and the last one without lights.
enum class RenderingMode { Forward, PZTForward, PZTForward2D };

struct StencilStateData {
  static void Fields(auto& f) {
    f("overrideStencilState", &StencilStateData::overrideStencilState);
    f("stencilReference", &StencilStateData::stencilReference);
    f("stencilCompareFunction", &StencilStateData::stencilCompareFunction);
    f("passOperation", &StencilStateData::passOperation);
    f("failOperation", &StencilStateData::failOperation);
    f("zFailOperation", &StencilStateData::zFailOperation);
  }
  bool overrideStencilState = false;
  int stencilReference = 0;
  engine::Compare stencilCompareFunction = engine::Compare::Always;
  engine::StencilOp passOperation = engine::StencilOp::Keep, failOperation = engine::StencilOp::Keep,
                    zFailOperation = engine::StencilOp::Keep;
};

// What effects after the drawing are made with.
class PostProcessData : public engine::AssetOf<PostProcessData> {
 public:
  static constexpr const char* KindName = "PostProcessData";
  static void Fields(auto& f) {
    f("lutBuilderLdrPS", &PostProcessData::lutBuilderLdrPS);
    f("lutBuilderHdrPS", &PostProcessData::lutBuilderHdrPS);
    f("bloomPS", &PostProcessData::bloomPS);
    f("uberPS", &PostProcessData::uberPS);
    f("subpixelMorphologicalAntialiasingPS", &PostProcessData::subpixelMorphologicalAntialiasingPS);
    f("smaaSearchTex", &PostProcessData::smaaSearchTex);
    f("smaaAreaTex", &PostProcessData::smaaAreaTex);
  }
  engine::Ref<engine::Shader> lutBuilderLdrPS, lutBuilderHdrPS, bloomPS, uberPS, subpixelMorphologicalAntialiasingPS;
  engine::Ref<engine::Texture> smaaSearchTex, smaaAreaTex;
};

// How the 2D lights of one kind meet the picture.
struct Light2DBlendStyle {
  enum class TextureChannel { None, R, G, B, A, OneMinusR, OneMinusG, OneMinusB, OneMinusA };
  enum class BlendMode { Additive, Multiply, Subtractive };
  static void Fields(auto& f) {
    f("name", &Light2DBlendStyle::name);
    f("maskTextureChannel", &Light2DBlendStyle::maskTextureChannel);
    f("blendMode", &Light2DBlendStyle::blendMode);
  }
  std::string name;
  TextureChannel maskTextureChannel = TextureChannel::None;
  BlendMode blendMode = BlendMode::Additive;
  bool isDirty = false, hasRenderTarget = false;
  engine::PropertyId renderTargetHandleId;
  RTHandle renderTargetHandle;
};

class MiniRendererData : public engine::AssetOf<MiniRendererData, ScriptableRendererData> {
 public:
  static constexpr const char* KindName = "MiniRendererData";
  static void Fields(auto& f) {
    using Data = MiniRendererData;
    ScriptableRendererData::Fields(f);
    f("postProcessData", &Data::postProcessData);
    f("rendererShaders", &Data::rendererShaders);
    f("fallOffLookup", &Data::fallOffLookup);
    f("renderingMode", &Data::_renderingMode);
    f("opaqueLayerMask", &Data::_opaqueLayerMask);
    f("transparentLayerMask", &Data::_transparentLayerMask);
    f("entireLayerMask", &Data::_entireLayerMask);
    f("transparencySortMode", &Data::_transparencySortMode);
    f("transparencySortAxis", &Data::_transparencySortAxis);
    f("defaultStencilState", &Data::_defaultStencilState);
    f("lightRenderTextureScale", &Data::lightRenderTextureScale);
    f("lightRenderTextureMemoryBudget", &Data::lightRenderTextureMemoryBudget);
    f("shadowRenderTextureMemoryBudget", &Data::shadowRenderTextureMemoryBudget);
    f("lightBlendStyles", &Data::_lightBlendStyles);
  }

  struct ShaderResources {
    static void Fields(auto& f) {
      f("coreBlitPS", &ShaderResources::coreBlitPS);
      f("copyDepthPS", &ShaderResources::copyDepthPS);
      f("shapeLightShader", &ShaderResources::shapeLightShader);
      f("shapeLightVolumeShader", &ShaderResources::shapeLightVolumeShader);
      f("pointLightShader", &ShaderResources::pointLightShader);
      f("pointLightVolumeShader", &ShaderResources::pointLightVolumeShader);
    }
    engine::Ref<engine::Shader> coreBlitPS, copyDepthPS, shapeLightShader, shapeLightVolumeShader, pointLightShader,
        pointLightVolumeShader;
  } rendererShaders;
  engine::Ref<PostProcessData> postProcessData;
  engine::Ref<engine::Texture> fallOffLookup;
  float lightRenderTextureScale = 0.5f;
  int lightRenderTextureMemoryBudget = 16, shadowRenderTextureMemoryBudget = 1;

  RenderingMode renderingMode() const { return _renderingMode; }
  void SetRenderingMode(RenderingMode value) { Change(_renderingMode, value); }
  uint32_t opaqueLayerMask() const { return _opaqueLayerMask; }
  void SetOpaqueLayerMask(uint32_t value) { Change(_opaqueLayerMask, value); }
  uint32_t transparentLayerMask() const { return _transparentLayerMask; }
  void SetTransparentLayerMask(uint32_t value) { Change(_transparentLayerMask, value); }
  uint32_t entireLayerMask() const { return _entireLayerMask; }
  void SetEntireLayerMask(uint32_t value) { Change(_entireLayerMask, value); }
  TransparencySortMode transparencySortMode() const { return _transparencySortMode; }
  void SetTransparencySortMode(TransparencySortMode value) { Change(_transparencySortMode, value); }
  engine::Vector3 transparencySortAxis() const { return _transparencySortAxis; }
  void SetTransparencySortAxis(engine::Vector3 value) { Change(_transparencySortAxis, value); }
  const StencilStateData& defaultStencilState() const { return _defaultStencilState; }
  void SetDefaultStencilState(const StencilStateData& value) { Change(_defaultStencilState, value); }
  const std::vector<Light2DBlendStyle>& lightBlendStyles() const { return _lightBlendStyles; }
  void SetLightBlendStyles(std::vector<Light2DBlendStyle> value) { Change(_lightBlendStyles, std::move(value)); }

  std::shared_ptr<ScriptableRenderer> Create() override;
  void OnFieldsChanged() override;

 private:
  template <class T>
  void Change(T& field, T value) {
    SetDirty();
    field = std::move(value);
  }

  RenderingMode _renderingMode = RenderingMode::Forward;
  uint32_t _opaqueLayerMask = ~0u, _transparentLayerMask = ~0u, _entireLayerMask = ~0u;
  TransparencySortMode _transparencySortMode = TransparencySortMode::Default;
  engine::Vector3 _transparencySortAxis{0, 1, 0};
  StencilStateData _defaultStencilState{.passOperation = engine::StencilOp::Replace};
  std::vector<Light2DBlendStyle> _lightBlendStyles;
};

}  // namespace render
