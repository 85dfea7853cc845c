#include "core/script/script_event.h"
#include "ui/bindings.h"
#include "ui/control/pointer_bridges.h"
#include "ui/control/ui_color_hs_box_slider.h"
#include "ui/control/ui_color_picker.h"
#include "ui/control/ui_triangle_slider.h"

namespace ui {

using core::EventOf;
using engine::Component;

void BindPointerBridges(lua::Registry& registry) {
  registry.cls<UGUIClickHandler, Component>()
      .members<&UGUIClickHandler::Get, &UGUIClickHandler::Remove, &UGUIClickHandler::onPointerClick>();
  registry.cls<UGUIGuideClickHandler, Component>()
      .members<&UGUIGuideClickHandler::Get, &UGUIGuideClickHandler::Remove, &UGUIGuideClickHandler::onPointerClick>();
  using Guide = UGUIGuidePressHandler;
  registry.cls<Guide, Component>()
      .members<&Guide::Get, &Guide::Remove, &Guide::onPointerDown, &Guide::onPointerUp>();
  using Press = UGUIPointerUpDownHandler;
  registry.cls<Press, Component>()
      .members<&Press::Get, &Press::Remove, &Press::checkButton, &Press::checkScrolRect, &Press::CanScrollRectDrag,
               &Press::onPointerUp, &Press::onPointerDown, &Press::onPointerEnter, &Press::onPointerExit,
               &Press::onBeginDrag, &Press::onEndDrag, &Press::onDrag>();
  for (const char* path :
       {"GameEngine.Utils.UGUIClickHandler.ClickEvtDelegate", "GameEngine.Utils.UGUIGuideClickHandler.ClickEvtDelegate",
        "GameEngine.Utils.UGUIGuidePressHandler.PointerEvtDelegate",
        "GameEngine.Utils.UGUIPointerUpDownHandler.PointerEvtDelegate"})
    registry.callback<PointerDelegate::Signature>(path);
  registry.cls<WXTouchEventHandler, Component>()
      .members<&WXTouchEventHandler::onWXTouchStart, &WXTouchEventHandler::onWXTouchMove,
               &WXTouchEventHandler::onWXTouchEnd, &WXTouchEventHandler::onWXTouchCancel>();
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
  registry.cls<Picker, Component>()
      .fn<static_cast<void (Picker::*)(ColorValues, float)>(&Picker::AssignColor)>("AssignColor")
      .fn<static_cast<void (Picker::*)(const engine::Color&)>(&Picker::AssignColor)>("AssignColor")
      .members<&Picker::GetValue, &Picker::ReSetAll, &Picker::ResizeColorSVBoxSliderRect>()
      .prop<&Picker::items>("items")
      .prop<&EventOf<&Picker::onValueChanged>::Get, &EventOf<&Picker::onValueChanged>::Set>("onValueChanged")
      .prop<&GetChannel<R>, &SetChannel<R>>("r")
      .prop<&GetChannel<G>, &SetChannel<G>>("g")
      .prop<&GetChannel<B>, &SetChannel<B>>("b")
      .prop<&GetChannel<A>, &SetChannel<A>>("a")
      .prop<&GetChannel<Hue>, &SetChannel<Hue>>("h")
      .prop<&GetChannel<Saturation>, &SetChannel<Saturation>>("s")
      .prop<&GetChannel<Value>, &SetChannel<Value>>("v");
  registry.enumeration<ColorValues>("GameEngine.Utils.ColorValues");
  using enum PickerComType;
  registry.enumeration<PickerComType>("GameEngine.Utils.PickerComType");

  using Palette = UIColorHSBoxSlider;
  registry.cls<UIBoxSlider, engine::Selectable>();
  registry.cls<Palette, Component>()
      .members<&Palette::GetCurrentColor, &Palette::GetCurrentHSV, &Palette::RefreshTexture, &Palette::boxSlider,
               &Palette::rawImage>()
      .prop<&EventOf<&Palette::onColorChanged>::Get, &EventOf<&Palette::onColorChanged>::Set>("onColorChanged");

  using Triangle = UITriangleSlider;
  registry.cls<Triangle, engine::Selectable>()
      .members<&Triangle::AssignValue, &Triangle::ResetAll, &Triangle::Rebuild, &Triangle::a, &Triangle::b,
               &Triangle::c>()
      .prop<&EventOf<&Triangle::onValueChanged>::Get>("onValueChanged")
      .prop<&Triangle::rectTransform>("rectTransform");
}

}  // namespace ui
