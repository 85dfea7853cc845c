// Turns triangles and lines into pixels of a texture: the only place in the house that does. `GpuDevice` feeds it; all
// others record commands.
//
// A pixel belongs to a triangle when its centre does, and on an edge to the one whose left or top edge it is:
// neighbours meet without gap or overlap. Colours blend in bytes, and one formula serves the transparency too: with
// SrcAlpha it counts whole, so that drawing over a solid picture leaves it solid.
#pragma once

#include <cstdint>
#include <vector>

#include "engine/graphics/render_state.h"
#include "engine/graphics/render_target.h"

namespace engine {

struct Corner {
  Vector4 position;  // in clip space
  Color color;
  Vector2 uv;
};

class Rasteriser {
 public:
  // What follows goes there: clip space covers the viewport, and nothing outside of `area` is touched. False when
  // nothing can be. The other target lends depth and stencil; it may be the same, or none.
  bool Begin(RenderTarget& target, RenderTarget* depth, const Rect& viewport, const PixelArea& area);
  // Without a texture: white.
  void SetPaint(const Texture* texture, const RenderState& state);

  void Triangle(const Corner& a, const Corner& b, const Corner& c);
  // One pixel wide; the last pixel is left to the next line.
  void Line(const Corner& a, const Corner& b);

 private:
  struct Point;
  struct Plane;
  struct Span;

  Point Project(const Corner& corner) const;
  void Fill(const Point& a, const Point& b, const Point& c);
  void Draw(const Span& span);
  void Shade(const Span& span);
  template <class Coordinates> void Sample(Coordinates at, int count);
  template <class Texel, class Coordinates> void Sample(Texel texel, Coordinates at, int count);
  // Which of the pixels pass depth and stencil; both are updated.
  void Test(const Span& span);
  void Blend(int x, int y, int count, const uint32_t* source);

  RenderTarget *_target = nullptr, *_depthTarget = nullptr;
  uint8_t* _pixels = nullptr;
  float* _depth = nullptr;
  uint8_t* _stencil = nullptr;
  Rect _viewport;
  PixelArea _area;

  const Texture* _texture = nullptr;
  const uint8_t* _texels = nullptr;
  RenderState _state;

  std::vector<uint32_t> _source, _under;  // one row
  std::vector<uint8_t> _passed;
};

}  // namespace engine
