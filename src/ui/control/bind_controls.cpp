#include "core/script/script_event.h"
#include "core/script/script_paths.h"
#include "ui/bindings.h"
#include "ui/control/pointer_bridges.h"
#include "ui/control/ui_color_hs_box_slider.h"
#include "ui/control/ui_color_picker.h"
#include "ui/control/ui_triangle_slider.h"

namespace ui {

using core::EventOf;
using engine::Component;

void BindPointerBridges(lua::Registry& registry) {
  registry.cls<UGUIClickHandler, Component>(core::paths::UGUIClickHandler)
      .fn<&UGUIClickHandler::Get>("Get")
      .fn<&UGUIClickHandler::Remove>("Remove")
      .prop<&UGUIClickHandler::onPointerClick>("onPointerClick");
  registry.cls<UGUIGuideClickHandler, Component>(core::paths::UGUIGuideClickHandler)
      .fn<&UGUIGuideClickHandler::Get>("Get")
      .fn<&UGUIGuideClickHandler::Remove>("Remove")
      .prop<&UGUIGuideClickHandler::onPointerClick>("onPointerClick");
  using Guide = UGUIGuidePressHandler;
  registry.cls<Guide, Component>(core::paths::UGUIGuidePressHandler)
      .fn<&Guide::Get>("Get")
      .fn<&Guide::Remove>("Remove")
      .prop<&Guide::onPointerDown>("onPointerDown")
      .prop<&Guide::onPointerUp>("onPointerUp");
  using Press = UGUIPointerUpDownHandler;
  registry.cls<Press, Component>(core::paths::UGUIPointerUpDownHandler)
      .fn<&Press::Get>("Get")
      .fn<&Press::Remove>("Remove")
      .fn<&Press::checkButton>("checkButton")
      .fn<&Press::checkScrolRect>("checkScrolRect")
      .prop<&Press::CanScrollRectDrag>("CanScrollRectDrag")
      .prop<&Press::onPointerUp>("onPointerUp")
      .prop<&Press::onPointerDown>("onPointerDown")
      .prop<&Press::onPointerEnter>("onPointerEnter")
      .prop<&Press::onPointerExit>("onPointerExit")
      .prop<&Press::onBeginDrag>("onBeginDrag")
      .prop<&Press::onEndDrag>("onEndDrag")
      .prop<&Press::onDrag>("onDrag");
  for (const char* path : {core::paths::ClickEvtDelegate, core::paths::GuideClickEvtDelegate,
                           core::paths::GuidePointerEvtDelegate, core::paths::PointerEvtDelegate})
    registry.callback<PointerDelegate::Signature>(path);
  registry.cls<WXTouchEventHandler, Component>(core::paths::WXTouchEventHandler)
      .prop<&WXTouchEventHandler::onWXTouchStart>("onWXTouchStart")
      .prop<&WXTouchEventHandler::onWXTouchMove>("onWXTouchMove")
      .prop<&WXTouchEventHandler::onWXTouchEnd>("onWXTouchEnd")
      .prop<&WXTouchEventHandler::onWXTouchCancel>("onWXTouchCancel");
}

template <ColorValues Channel>
static float GetChannel(const UIColorPicker& picker) { return picker.GetValue(Channel); }
template <ColorValues Channel>
static void SetChannel(UIColorPicker& picker, float value) { picker.AssignColor(Channel, value); }

void BindColorControls(lua::Registry& registry) {
  core::BindEvent<const engine::Color&>(registry, "Engine.ColorEvent");
  core::BindEvent<float, float, float>(registry, "Engine.Float3Event");

  using enum ColorValues;
  using Picker = UIColorPicker;
  registry.cls<Picker, Component>(core::paths::UIColorPicker)
      .fn<static_cast<void (Picker::*)(ColorValues, float)>(&Picker::AssignColor)>("AssignColor")
      .fn<static_cast<void (Picker::*)(const engine::Color&)>(&Picker::AssignColor)>("AssignColor")
      .fn<&Picker::GetValue>("GetValue")
      .fn<&Picker::ReSetAll>("ReSetAll")
      .fn<&Picker::ResizeColorSVBoxSliderRect>("ResizeColorSVBoxSliderRect")
      .prop<&Picker::items>("items")
      .prop<&EventOf<&Picker::onValueChanged>::Get, &EventOf<&Picker::onValueChanged>::Set>("onValueChanged")
      .prop<&GetChannel<R>, &SetChannel<R>>("r")
      .prop<&GetChannel<G>, &SetChannel<G>>("g")
      .prop<&GetChannel<B>, &SetChannel<B>>("b")
      .prop<&GetChannel<A>, &SetChannel<A>>("a")
      .prop<&GetChannel<Hue>, &SetChannel<Hue>>("h")
      .prop<&GetChannel<Saturation>, &SetChannel<Saturation>>("s")
      .prop<&GetChannel<Value>, &SetChannel<Value>>("v");
  registry.enumeration<ColorValues>(core::paths::ColorValues, {{"R", R}, {"G", G}, {"B", B}, {"A", A}, {"Hue", Hue},
                                                               {"Saturation", Saturation}, {"Value", Value}});
  using enum PickerComType;
  registry.enumeration<PickerComType>(core::paths::PickerComType, {{"ColorImage", ColorImage},
                                                                   {"ColorSlider", ColorSlider},
                                                                   {"ColorSliderImage", ColorSliderImage},
                                                                   {"ColorSVBoxSlider", ColorSVBoxSlider},
                                                                   {"HexColorField", HexColorField},
                                                                   {"ColorLabel", ColorLabel}});

  using Palette = UIColorHSBoxSlider;
  registry.cls<UIBoxSlider, engine::Selectable>(core::paths::UIBoxSlider);
  registry.cls<Palette, Component>(core::paths::UIColorHSBoxSlider)
      .fn<&Palette::GetCurrentColor>("GetCurrentColor")
      .fn<&Palette::GetCurrentHSV>("GetCurrentHSV")
      .fn<&Palette::RefreshTexture>("RefreshTexture")
      .prop<&Palette::boxSlider>("boxSlider")
      .prop<&Palette::rawImage>("rawImage")
      .prop<&EventOf<&Palette::onColorChanged>::Get, &EventOf<&Palette::onColorChanged>::Set>("onColorChanged");

  using Triangle = UITriangleSlider;
  registry.cls<Triangle, engine::Selectable>(core::paths::UITriangleSlider)
      .fn<&Triangle::AssignValue>("AssignValue")
      .fn<&Triangle::ResetAll>("ResetAll")
      .fn<&Triangle::Rebuild>("Rebuild")
      .prop<&Triangle::a>("a")
      .prop<&Triangle::b>("b")
      .prop<&Triangle::c>("c")
      .prop<&EventOf<&Triangle::onValueChanged>::Get>("onValueChanged")
      .prop<&Triangle::rectTransform>("rectTransform");
}

}  // namespace ui
