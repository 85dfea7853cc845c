// Colours by hue, saturation and value, and pictures painted for the controls that show them.
#pragma once

#include "engine/graphics/texture.h"
#include "engine/math.h"
#include "engine/ui/raw_image.h"

namespace ui {

// Each from 0 to 1.
struct HSV {
  float h = 0, s = 0, v = 0;
};

// Exact to a 255th of each channel.
HSV ToHSV(const engine::Color& color);
engine::Color ToColor(const HSV& hsv, float alpha = 1);

// What a control paints for the raw image that shows it. The image's former picture, if it was painted too, is freed.
class PaintedPicture {
 public:
  void Show(engine::RawImage& image, const engine::Image& picture);
  // The image shows none any more.
  void Remove(engine::RawImage* image);

 private:
  engine::Ref<engine::Texture> _texture;
};

}  // namespace ui
