// A palette to pick a colour from with one movement: a box slider over a raw image, on which the hue runs to the right
// and both saturation and value run upward, from black to the full colour.
#pragma once

#include "engine/scene/component.h"
#include "ui/control/hsv_color.h"
#include "ui/control/ui_box_slider.h"
#include "ui/control/ui_color_picker.h"

namespace ui {

class UIColorHSBoxSlider : public engine::Component {
 public:
  static void Fields(auto& f) { engine::List<&UIColorHSBoxSlider::boxSlider, &UIColorHSBoxSlider::rawImage>(f); }

  // Others hold from the next time that this is enabled.
  engine::Ref<UIBoxSlider> boxSlider;
  engine::Ref<engine::RawImage> rawImage;
  HSVChangedEvent onColorChanged;  // forgets its listeners when this is disabled

  engine::Color GetCurrentColor() const;
  engine::Vector3 GetCurrentHSV() const;
  // For an image that has another size now.
  void RefreshTexture();

  void OnEnable() override;
  void OnDisable() override;

 private:
  void OnSliderMoved(float x, float y);
  engine::Ref<UIBoxSlider> _heard;
  PaintedPicture _palette;
};

}  // namespace ui
