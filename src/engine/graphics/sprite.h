// A part of a texture that is shown as one picture: by `SpriteRenderer` in the scene, by images in the user interface.
#pragma once

#include "engine/graphics/graphics_fwd.h"
#include "engine/graphics/texture.h"
#include "engine/math.h"

namespace engine {

class Sprite : public AssetOf<Sprite> {
 public:
  static constexpr const char* KindName = "sprite";
  static void Fields(auto& f) {
    List<&Sprite::texture, &Sprite::rect, &Sprite::pivot, &Sprite::border, &Sprite::pixelsPerUnit>(f);
  }
  Sprite() = default;
  Sprite(Ref<Texture> source, Rect area, Vector2 middle = {0.5f, 0.5f}, float density = 100)
      : texture(std::move(source)), rect(area), pivot(middle), pixelsPerUnit(density) {}

  Ref<Texture> texture;
  Rect rect;                  // in pixels, from the lower left corner
  Vector2 pivot{0.5f, 0.5f};  // in shares of the rect
  Vector4 border;             // left, bottom, right, top, in pixels: what a sliced picture doesn't stretch
  float pixelsPerUnit = 100;

  // In shares of the texture; empty without one.
  Rect UvRect() const {
    if (!texture) return {};
    const float width = float(texture->Width()), height = float(texture->Height());
    return {rect.x / width, rect.y / height, rect.width / width, rect.height / height};
  }
  // In units of the scene.
  Vector2 Size() const {
    if (!(pixelsPerUnit > 0)) return {};
    const float unit = 1 / pixelsPerUnit;
    return {rect.width * unit, rect.height * unit};
  }
  // Of that size, with the pivot at 0.
  Rect Area(Vector2 size) const { return {-pivot.x * size.x, -pivot.y * size.y, size.x, size.y}; }
};
extern template class AssetOf<Sprite>;

// Sliced: the borders keep their size; tiled: what lies between them is repeated rather than stretched.
enum class SpriteDrawMode { Simple, Sliced, Tiled };

// The quads that show a sprite all over an area, for the scene as for the user interface.
void AddSprite(Geometry& shape, const Sprite& sprite, const Rect& area, Color color,
               SpriteDrawMode mode = SpriteDrawMode::Simple, float unitsPerPixel = 1);

}  // namespace engine
