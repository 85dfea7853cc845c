// The game's own draws, beside the standard ones: a second view of the scene for its shaders, extra layers of animated
// figures, things that lie over all see-through ones, and signs that stand in the scene. Content switches them, volumes
// turn some of them on where a camera stands.
#pragma once

#include "render/frame/scriptable_renderer_data.h"
#include "render/passes/draw_passes.h"
#include "render/passes/pzt_global_set_pass.h"

namespace render {

struct PZTRendererFeaturesSettings {
  struct Pass {
    static void Fields(auto& f) { engine::List<&Pass::enabled, &Pass::layerMask>(f); }
    bool enabled = true;
    uint32_t layerMask = 0;
  };
  // Reflections: kept, never drawn.
  struct Reflections {
    static void Fields(auto& f) {
      engine::List<&Reflections::enabled, &Reflections::shader, &Reflections::blueNoiseSSR, &Reflections::layerMask>(f);
    }
    bool enabled = false;
    engine::Ref<engine::Shader> shader;
    engine::Ref<engine::Texture> blueNoiseSSR;
    uint32_t layerMask = 0;
  };
  static void Fields(auto& f) {
    using Settings = PZTRendererFeaturesSettings;
    engine::List<&Settings::globalSetSettings, &Settings::drawSpineExtraSettings, &Settings::drawAfterTransSettings,
                 &Settings::ssrSettings, &Settings::drawSceneUISettings>(f);
  }
  Pass globalSetSettings{.enabled = false}, drawSpineExtraSettings, drawAfterTransSettings;
  Reflections ssrSettings;
  Pass drawSceneUISettings;
};

// See-through things whose shaders have certain passes.
class PZTDrawPass : public ScriptableRenderPass {
 public:
  PZTDrawPass(const char* passName, RenderPassEvent evt, const PZTRendererFeaturesSettings::Pass& settings,
              std::vector<std::string> shaderTagIds);
  void Execute(engine::RenderContext& context, RenderingData& renderingData) override;

 protected:
  const bool _enabled;
  engine::DrawSettings _settings;
};

class PZTSpineExtraPass : public PZTDrawPass {
 public:
  explicit PZTSpineExtraPass(const PZTRendererFeaturesSettings::Pass& settings)
      : PZTDrawPass("PZTSpineExtraPass", RenderPassEvent::AfterRenderingTransparents, settings,
                    {"SRPForward-SpineExtra"}) {}
  bool Setup() const { return _enabled; }
};

class PZTDrawAfterTransPass : public PZTDrawPass {
 public:
  explicit PZTDrawAfterTransPass(const PZTRendererFeaturesSettings::Pass& settings)
      : PZTDrawPass("PZTDrawAfterTransPass", RenderPassEvent::AfterRenderingTransparents + 1, settings,
                    {"SRPForward-AfterTrans"}) {}
  // May ask for a copy of what lies below.
  bool Setup(const RenderingData& renderingData);
  void Execute(engine::RenderContext& context, RenderingData& renderingData) override {
    context.DrawRenderers(renderingData.cullResults, _settings);
  }
};

class PZTDrawSceneUIPass : public PZTDrawPass {
 public:
  explicit PZTDrawSceneUIPass(const PZTRendererFeaturesSettings::Pass& settings)
      : PZTDrawPass("PZTDrawSceneUIPass", RenderPassEvent::AfterRenderingTransparents + 2, settings,
                    {"SRPDefaultUnlit", "SRPForward"}) {}
  bool Setup(const RenderingData& renderingData) const;
  // They cover each other, whatever stands before them.
  void OnCameraSetup(engine::CommandBuffer&, RenderingData&) override {
    ConfigureClear(engine::ClearDepth, {0, 0, 0, 1});
  }
};

class PZTRenderFeather : public engine::AssetOf<PZTRenderFeather, ScriptableRendererFeature> {
 public:
  static constexpr const char* KindName = "PZTRenderFeather";
  static void Fields(auto& f) {
    ScriptableRendererFeature::Fields(f);
    engine::List<&PZTRenderFeather::settings>(f);
  }
  PZTRendererFeaturesSettings settings;

  void Create() override;
  void AddRenderPasses(ScriptableRenderer& renderer, RenderingData& renderingData) override;

 private:
  std::unique_ptr<PZTGlobalSetPass> _globalSetPass;
  std::unique_ptr<PZTSpineExtraPass> _spineExtraPass;
  std::unique_ptr<PZTDrawAfterTransPass> _drawAfterTransPass;
  std::unique_ptr<PZTDrawSceneUIPass> _drawSceneUIPass;
};

}  // namespace render
