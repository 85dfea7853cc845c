// A texture that can be drawn on, with depth and stencil when asked for. Everything beyond size and formats is only
// kept, for those who compare what they asked for: a pixel has one sample here and a picture one level.
#pragma once

#include <optional>

#include "engine/graphics/texture.h"
#include "engine/math.h"

namespace engine {

// Larger ones are made this small.
inline constexpr int MaxTargetSide = 16384;

// Whole pixels; right and top don't belong to it.
struct PixelArea {
  int left = 0, bottom = 0, right = 0, top = 0;
  bool Empty() const { return left >= right || bottom >= top; }
  PixelArea Within(const PixelArea& other) const;
  // The pixels whose centres lie inside.
  static PixelArea Of(const Rect& rect);
};

struct TargetDescriptor {
  int width = 1, height = 1;
  PixelFormat format = PixelFormat::RGBA32;
  int depthBits = 0;  // 24 and more: with a stencil
  int samples = 1;
  bool mipMaps = false, autoMipMaps = false, bindSamples = false, randomWrite = false, dynamicScale = false,
       sRgb = false;
  int dimension = 2, memoryless = 0;
  friend bool operator==(const TargetDescriptor&, const TargetDescriptor&) = default;
};

class RenderTarget : public Texture {
 public:
  RenderTarget(int width, int height, PixelFormat format = PixelFormat::RGBA32, int depthBits = 0)
      : RenderTarget(TargetDescriptor{.width = width, .height = height, .format = format, .depthBits = depthBits}) {}
  explicit RenderTarget(const TargetDescriptor& descriptor);

  const TargetDescriptor& Descriptor() const { return _descriptor; }

  // What was drawn is gone.
  void SetFormat(PixelFormat format);

  // One value for each pixel, made at the first call; null for a target without depth. Depth runs from 0, near, to 1.
  float* Depth();
  uint8_t* Stencil();
  bool HasDepthBytes() const { return !_depth.empty(); }

  void Fill(const PixelArea& area, Color colour);
  void FillDepth(const PixelArea& area, std::optional<float> depth, std::optional<uint8_t> stencil);

  // For a while. Nothing is kept for the next one: making a target costs next to nothing until it is drawn on. Null
  // when the size is no size or exceeds what a picture may hold.
  static RenderTarget* GetTemporary(int width, int height, PixelFormat format = PixelFormat::RGBA32,
                                    int depthBits = 0) {
    return GetTemporary({.width = width, .height = height, .format = format, .depthBits = depthBits});
  }
  static RenderTarget* GetTemporary(const TargetDescriptor& descriptor);
  static void ReleaseTemporary(RenderTarget* target);

 private:
  TargetDescriptor _descriptor;
  std::vector<float> _depth;
  std::vector<uint8_t> _stencil;
};

}  // namespace engine
