// The user interface element that shows a texture, or the part of it that a rectangle in shares of its size names.
// Nothing is painted: what it would show is all there is.
#pragma once

#include "engine/asset.h"
#include "engine/game_object.h"
#include "engine/graphics/texture.h"
#include "engine/ui/rect_transform.h"

namespace engine {

class RawImage : public Component {
 public:
  static void Fields(auto& f) { f("texture", &RawImage::texture); f("uvRect", &RawImage::uvRect); }

  Ref<Texture> texture;
  Rect uvRect{0, 0, 1, 1};

  // The size of its object's rectangle. An object without one gets it.
  void SetSize(Vector2 size) {
    auto* rectangle = Owner().GetComponent<RectTransform>();
    (rectangle ? *rectangle : Owner().AddComponent<RectTransform>()).SetSizeDelta(size);
  }
};

}  // namespace engine
