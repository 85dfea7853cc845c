#include "render/frame/render_texture_pool.h"

#include "render/frame/rendering_utils.h"

namespace render {

using namespace engine;

size_t RenderTexturePool::Hash::operator()(const Key& key) const {
  uint32_t hash = 17;
  for (const int value : key) hash = hash * 23 + uint32_t(value);
  return hash;
}

RTHandle RenderTexturePool::ReAllocateRTHanldeIfNeed(const TargetDescriptor& wanted, FilterMode filterMode,
                                                     WrapMode textureWrapMode, int anisoLevel,
                                                     std::string_view hanldeName) {
  auto id = _ids.find(hanldeName);
  if (id == _ids.end()) id = _ids.emplace(hanldeName, int(_ids.size())).first;
  const Key key{wanted.width, wanted.height, wanted.depthBits, int(wanted.format), wanted.dimension, wanted.randomWrite,
                wanted.mipMaps, wanted.autoMipMaps, wanted.samples, wanted.bindSamples, wanted.dynamicScale,
                wanted.memoryless, int(filterMode), int(textureWrapMode), anisoLevel, id->second, nesting};
  Entry& entry = _entries[key];
  entry.refCount = std::max(entry.refCount, k_maxInternalHanleRefCount);
  if (!entry.rtHandle)
    RenderingUtils::ReAllocateIfNeeded(entry.rtHandle, wanted, filterMode, textureWrapMode, hanldeName);
  return entry.rtHandle;
}

void RenderTexturePool::StartRendering() {
  for (auto entry = _entries.begin(); entry != _entries.end();) {
    if (--entry->second.refCount >= 0) {
      ++entry;
      continue;
    }
    RenderTarget::ReleaseTemporary(entry->second.rtHandle.Get());
    entry = _entries.erase(entry);
  }
}

void RenderTexturePool::ReleaseAllAllocateRTHanlde() {
  for (auto& [key, entry] : _entries) RenderTarget::ReleaseTemporary(entry.rtHandle.Get());
  _entries.clear();
  _ids.clear();
}

}  // namespace render
