// The controls of a colour picker, each wrapped in an object that keeps it in step. Only `UIColorPicker` makes them.
#pragma once

#include <functional>
#include <memory>

#include "engine/ui/text.h"
#include "engine/ui/ui_image.h"
#include "ui/control/ui_box_slider.h"
#include "ui/control/ui_color_picker.h"

namespace ui {

class PickerControl : public std::enable_shared_from_this<PickerControl> {
 public:
  explicit PickerControl(UIColorPicker& picker) : _picker(&picker) {}
  virtual ~PickerControl() = default;
  PickerControl(const PickerControl&) = delete;
  PickerControl& operator=(const PickerControl&) = delete;

  // Null when the item's object lacks what it takes. Throws for an unknown channel that would have to be shown.
  static std::shared_ptr<PickerControl> Make(UIColorPicker& picker, const UIPickerItem& item);
  // Shows the colour, and follows it from now on. Whoever hears of that may reset the picker meanwhile.
  void Start();
  // It may still be on its way through a list of listeners: from here on it does nothing.
  virtual void Dispose() { _picker = nullptr; }

 protected:
  virtual void OnColorChanged(const engine::Color&) {}
  virtual void OnHSVChanged(const HSV&) {}
  virtual void Listen() {}

  // Moves a slider to what the picker says. A slider that moves otherwise has been moved by the player, who chooses.
  void Place(const std::function<void()>& move);
  bool IsChosen() const { return _picker && !_picker->_isPlacing; }

  engine::Ref<UIColorPicker> _picker;
};

class UIColorImage : public PickerControl {
 public:
  UIColorImage(UIColorPicker& picker, engine::UiImage& image) : PickerControl(picker), _image(&image) {}

 private:
  void OnColorChanged(const engine::Color& color) override;
  engine::Ref<engine::UiImage> _image;
};

class UIHexColorField : public PickerControl {
 public:
  UIHexColorField(UIColorPicker& picker, engine::Text& text) : PickerControl(picker), _hexField(&text) {}

 private:
  void OnColorChanged(const engine::Color& color) override;
  engine::Ref<engine::Text> _hexField;
};

class UIColorLabel : public PickerControl {
 public:
  UIColorLabel(UIColorPicker& picker, ColorValues type, engine::Text& label)
      : PickerControl(picker), _type(type), _label(&label) {}

 private:
  void OnColorChanged(const engine::Color&) override { Show(); }
  void OnHSVChanged(const HSV&) override { Show(); }
  void Show();
  ColorValues _type;
  engine::Ref<engine::Text> _label;
};

class UIColorSlider : public PickerControl {
 public:
  UIColorSlider(UIColorPicker& picker, ColorValues type, engine::Slider& slider)
      : PickerControl(picker), _type(type), _slider(&slider) {}
  void Dispose() override;

 private:
  void OnColorChanged(const engine::Color&) override { Show(); }
  void OnHSVChanged(const HSV&) override { Show(); }
  void Listen() override;
  void Show();
  ColorValues _type;
  engine::Ref<engine::Slider> _slider;
  engine::Callback<void(float)> _moved;
};

class UIColorSliderImage : public PickerControl {
 public:
  UIColorSliderImage(UIColorPicker& picker, ColorValues type, engine::SliderDirection direction,
                     engine::RawImage& image)
      : PickerControl(picker), _type(type), _direction(direction), _image(&image) {}
  void Dispose() override;

 private:
  void OnHSVChanged(const HSV& hsv) override;
  engine::Image Paint(const HSV& hsv) const;
  ColorValues _type;
  engine::SliderDirection _direction;
  engine::Ref<engine::RawImage> _image;
  PaintedPicture _picture;
  bool _isPainted = false;
};

class UIColorSVBoxSlider : public PickerControl {
 public:
  UIColorSVBoxSlider(UIColorPicker& picker, UIBoxSlider& slider, engine::RawImage& image)
      : PickerControl(picker), _slider(&slider), _image(&image) {}
  void ResizeSVBoxSliderRect(float xMin, float yMin, float xMax, float yMax);
  void Dispose() override;

 private:
  static constexpr int _textureWidth = 128, _textureHeight = 128;

  void OnHSVChanged(const HSV& hsv) override;
  void Listen() override;
  void Paint();
  HSV At(float x, float y) const;

  engine::Ref<UIBoxSlider> _slider;
  engine::Ref<engine::RawImage> _image;
  PaintedPicture _picture;
  float _lastH = -1;
  engine::Callback<void(float, float)> _moved;
  // Saturation and value at the lower left and the upper right corner.
  float _sMin = 0, _vMin = 0, _sMax = 1, _vMax = 1;
};

}  // namespace ui
