// The shadows of the main light: what casts one is drawn, as the light sees it, into the tiles of one texture, a tile
// for each stretch of the way that the camera sees. Shaders then ask it whether a place lies in the light.
#pragma once

#include <array>

#include "render/frame/scriptable_render_pass.h"

namespace render {

// One tile.
struct ShadowSliceData {
  engine::Matrix4x4 viewMatrix, projectionMatrix, shadowTransform;
  int offsetX = 0, offsetY = 0, resolution = 1024;
  engine::Vector4 splitSphere;  // what the tile covers: middle and radius
};

struct ShadowUtils {
  // The largest square that fits so many times; 0 when none does.
  static int GetMaxTileResolutionInAtlas(int atlasWidth, int atlasHeight, int tileCount);
  // False when the camera sees nothing there.
  static bool ExtractDirectionalLightMatrix(const RenderingData& renderingData, int cascadeIndex, int atlasWidth,
                                            int atlasHeight, int tileResolution, ShadowSliceData& slice);
  static engine::Matrix4x4 GetShadowTransform(engine::Matrix4x4 projection, const engine::Matrix4x4& view);
  static void ApplySliceTransform(ShadowSliceData& slice, int atlasWidth, int atlasHeight);
  static engine::Vector4 GetShadowBias(const engine::VisibleLight& light, int lightIndex, const ShadowData& shadowData,
                                       const engine::Matrix4x4& projection, float resolution);
  static std::pair<float, float> GetScaleAndBiasForLinearDistanceFade(float fadeDistance, float border);
  static float SoftShadowQualityToShaderProperty(const engine::Light& light, bool softShadowsEnabled);
  // Whether it made a new one.
  static bool ShadowRTReAllocateIfNeeded(engine::Ref<engine::RenderTarget>& handle, int width, int height, int bits,
                                         const char* name);
};

class MainLightShadowCasterPass : public ScriptableRenderPass {
 public:
  explicit MainLightShadowCasterPass(RenderPassEvent evt);
  ~MainLightShadowCasterPass() override;

  // Whether it is to run for this camera.
  bool Setup(RenderingData& renderingData);
  void Configure(engine::CommandBuffer&, const engine::TargetDescriptor&) override;
  void Execute(engine::RenderContext& context, RenderingData& renderingData) override;
  void ReleaseRenderTargets();

 private:
  bool SetupForEmptyRendering(const RenderingData& renderingData);
  void RenderMainLightCascadeShadowmap(engine::RenderContext& context, RenderingData& renderingData);
  void SetupMainLightShadowReceiverConstants(engine::CommandBuffer& cmd, const engine::Light& light,
                                             const ShadowData& shadowData);

  engine::Ref<engine::RenderTarget> _mainLightShadowmapTexture, _emptyLightShadowmapTexture;
  bool _createEmptyShadowmap = false;
  int _renderTargetWidth = 0, _renderTargetHeight = 0, _shadowCasterCascadesCount = 0;
  float _cascadeBorder = 0, _maxShadowDistanceSq = 0;
  std::array<ShadowSliceData, 4> _cascadeSlices;
};

}  // namespace render
