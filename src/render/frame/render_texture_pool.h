// The textures that a frame needs on its way: who asks for the same kind under the same name gets the same texture, in
// this frame and in later ones. What nobody has asked for during four frames is freed.
//
// A camera that is drawn in the middle of another one's drawing finds all of them taken, and gets others.
#pragma once

#include <array>
#include <map>
#include <string>
#include <string_view>
#include <unordered_map>

#include "render/frame/rendering_data.h"

namespace render {

class RenderTexturePool {
 public:
  static constexpr int k_maxInternalHanleRefCount = 4;

  static RenderTexturePool& Instance() { return engine::Part<RenderTexturePool>(); }
  ~RenderTexturePool() { ReleaseAllAllocateRTHanlde(); }

  RTHandle ReAllocateRTHanldeIfNeed(const engine::TargetDescriptor& descriptor, engine::FilterMode filterMode,
                                    engine::WrapMode textureWrapMode, int anisoLevel, std::string_view hanldeName);
  // A frame begins.
  void StartRendering();
  void ReleaseAllAllocateRTHanlde();
  size_t Count() const { return _entries.size(); }

  int nesting = 0;  // how many calls of a pipeline's `Render` are under way, one inside the other

 private:
  using Key = std::array<int, 17>;
  struct Hash {
    size_t operator()(const Key& key) const;
  };
  struct Entry {
    engine::Ref<engine::RenderTarget> rtHandle;
    int refCount = k_maxInternalHanleRefCount;
  };
  std::map<std::string, int, std::less<>> _ids;
  std::unordered_map<Key, Entry, Hash> _entries;
};

}  // namespace render
