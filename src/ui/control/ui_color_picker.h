// One colour, and the controls that show and change it: swatches, texts, sliders with coloured strips behind them, a
// box for saturation and value. The controls are listed as items and work while the picker is enabled; all of them
// follow each change, wherever it comes from.
//
//   picker.items = {{type = PickerComType.ColorSlider, obj = slider, colorValues = ColorValues.Hue}, ...}
//   picker:ReSetAll()
//   picker.onValueChanged:AddListener(function(color) ... end)
#pragma once

#include <memory>
#include <vector>

#include "engine/callback.h"
#include "engine/scene/component.h"
#include "engine/scene/game_object.h"
#include "engine/ui/slider.h"
#include "ui/control/hsv_color.h"

namespace ui {

// All from 0 to 1.
enum class ColorValues : int32_t { R, G, B, A, Hue, Saturation, Value };

enum class PickerComType : int32_t {
  ColorImage,        // an image in the colour
  ColorSlider,       // a slider for a channel
  ColorSliderImage,  // a raw image behind such a slider: where it leads
  ColorSVBoxSlider,  // a raw image with a box slider: saturation to the right, value upward
  HexColorField,     // a text, "#FF8000"
  ColorLabel         // a text with a channel from 0 to 255
};

struct UIPickerItem {
  static void Fields(auto& f) {
    engine::List<&UIPickerItem::type, &UIPickerItem::obj, &UIPickerItem::colorValues, &UIPickerItem::sliderDirection>(
        f);
  }
  PickerComType type = PickerComType::ColorImage;
  engine::Ref<engine::GameObject> obj;
  ColorValues colorValues = ColorValues::R;
  engine::SliderDirection sliderDirection = engine::SliderDirection::LeftToRight;  // of the slider before the strip
};

using ColorChangedEvent = engine::CallbackList<void(const engine::Color&)>;
using HSVChangedEvent = engine::CallbackList<void(float, float, float)>;

class PickerControl;

class UIColorPicker : public engine::Component {
 public:
  static void Fields(auto& f) { engine::List<&UIColorPicker::items>(f); }
  UIColorPicker();
  ~UIColorPicker() override;

  std::vector<UIPickerItem> items;  // another list holds from the next `ReSetAll`

  // Each change is told to both, in this order. Listeners are forgotten when the picker is disabled or reset.
  ColorChangedEvent onValueChanged;
  HSVChangedEvent onHSVChanged;

  const engine::Color& currentColor() const { return _color; }
  const HSV& currentHSV() const { return _hsv; }
  // Throws for what is no channel.
  float GetValue(ColorValues channel) const;
  void AssignColor(ColorValues channel, float value);
  void AssignColor(const engine::Color& color);

  void ReSetAll();
  // The saturation and value at the ends of the boxes.
  void ResizeColorSVBoxSliderRect(float xMin, float yMin, float xMax, float yMax);

  void OnEnable() override;
  void OnDisable() override { Dispose(); }

 private:
  friend class PickerControl;
  void SetUp();
  void Dispose();
  void Send();

  engine::Color _color{1, 1, 1, 1};
  HSV _hsv;
  std::vector<std::shared_ptr<PickerControl>> _controls;
  bool _isPlacing = false;  // a slider is being moved to what it shows
};

}  // namespace ui
