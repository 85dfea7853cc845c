// Small questions and deeds that the passes share.
#pragma once

#include <string_view>

#include "render/frame/rendering_data.h"

namespace render {

// Shows in the device's log what was done for whom, and costs nothing when nobody reads it.
class ProfilingScope {
 public:
  ProfilingScope(engine::GpuDevice& device, std::string_view name) : _device(device) { _device.BeginSample(name); }
  ~ProfilingScope() { _device.EndSample(); }
  ProfilingScope(const ProfilingScope&) = delete;
  ProfilingScope& operator=(const ProfilingScope&) = delete;

 private:
  engine::GpuDevice& _device;
};

class RenderingUtils {
 public:
  static constexpr bool useStructuredBuffer = false;

  static bool SupportsRenderTextureFormat(engine::PixelFormat format);
  static bool MultisampleDepthResolveSupported();
  // As many as can be told apart from none.
  static int GetValidColorBufferCount(const std::array<RTHandle, 8>& colorBuffers);
  static bool IsMRT(const std::array<RTHandle, 8>& colorBuffers) { return GetValidColorBufferCount(colorBuffers) > 1; }

  static bool RTHandleNeedsReAlloc(const engine::Ref<engine::RenderTarget>& handle,
                                   const engine::TargetDescriptor& descriptor, engine::FilterMode filterMode,
                                   engine::WrapMode wrapMode, std::string_view name);
  // Whether it made a new one; the old one is freed then.
  static bool ReAllocateIfNeeded(engine::Ref<engine::RenderTarget>& handle, const engine::TargetDescriptor& descriptor,
                                 engine::FilterMode filterMode, engine::WrapMode wrapMode, std::string_view name);

  // Onto the camera's final target, over its part of it.
  static void FinalBlit(engine::CommandBuffer& cmd, const CameraData& cameraData, const RTHandle& source,
                        const RTHandle& destination, engine::LoadAction loadAction, engine::StoreAction storeAction,
                        const engine::Material* material, int passIndex);
  // Onto all of `destination`, which becomes the target.
  static void BlitTexture(engine::CommandBuffer& cmd, const RTHandle& source, const RTHandle& destination,
                          const engine::Material* material, int passIndex,
                          engine::LoadAction loadAction = engine::LoadAction::DontCare,
                          engine::StoreAction storeAction = engine::StoreAction::Store);

  static engine::DrawSettings CreateDrawingSettings(std::vector<std::string> shaderTagIdList, unsigned sortingCriteria);

  // Null without a shader, or with one that the device can't run.
  static engine::Ref<engine::Material> CreateMaterial(const engine::Ref<engine::Shader>& shader);
  static void Destroy(engine::Ref<engine::Material>& material);
};

enum class ShaderPathID { Lit, SimpleLit, Unlit, ParticlesLit, ParticlesSimpleLit, ParticlesUnlit };
class RPShaderUtils {
 public:
  // Empty for those that have none.
  static std::string GetShaderPath(ShaderPathID id);
};

}  // namespace render
