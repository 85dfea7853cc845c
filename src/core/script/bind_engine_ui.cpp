// The user interface, as far as a script needs it to build a screen and to follow what happens on it.
#include "core/script/bindings.h"
#include "core/script/script_event.h"
#include "core/script/script_paths.h"
#include "engine/game_object.h"
#include "engine/input.h"
#include "engine/player.h"
#include "engine/ui/canvas.h"
#include "engine/ui/event_system.h"
#include "engine/ui/input_field.h"
#include "engine/ui/layout.h"
#include "engine/ui/mask.h"
#include "engine/ui/outline.h"
#include "engine/ui/raw_image.h"
#include "engine/ui/scroll_rect.h"
#include "engine/ui/slider.h"
#include "engine/ui/toggle.h"

namespace core {

using namespace engine;

namespace {

void BindObjects(lua::Registry& r) {
  r.extend<GameObject>()
      .fn<[](const std::string& name, Transform* parent) -> GameObject& { return GameObject::Create(name, parent); }>("New", nullptr)
      .fn<[](GameObject& self, std::string_view type) { return self.AddComponent(type); }>("AddComponent");
  r.extend<Component>()
      .prop<&Component::Enabled, &Component::SetEnabled>("enabled")
      .fn<[](const Component& self, std::string_view type) { return self.Owner().GetComponent(type); }>("GetComponent");
  r.extend<Transform>()
      .prop<&Transform::ChildCount>("childCount")
      .fn<&Transform::GetChild>("GetChild")
      .fn<[](const Transform& self, std::string_view path) { return self.Find(path); }>("Find")
      .fn<&Transform::SetParent>("SetParent", true)
      .fn<&Transform::SiblingIndex>("GetSiblingIndex")
      .fn<&Transform::SetSiblingIndex>("SetSiblingIndex");
  r.extend<RectTransform>()
      .prop<&RectTransform::AnchorMin, &RectTransform::SetAnchorMin>("anchorMin")
      .prop<&RectTransform::AnchorMax, &RectTransform::SetAnchorMax>("anchorMax")
      .prop<&RectTransform::Pivot, &RectTransform::SetPivot>("pivot")
      .prop<&RectTransform::SizeDelta, &RectTransform::SetSizeDelta>("sizeDelta")
      .prop<&RectTransform::AnchoredPosition, &RectTransform::SetAnchoredPosition>("anchoredPosition")
      .prop<&RectTransform::AnchoredPosition3D, &RectTransform::SetAnchoredPosition3D>("anchoredPosition3D")
      .prop<&RectTransform::OffsetMin, &RectTransform::SetOffsetMin>("offsetMin")
      .prop<&RectTransform::OffsetMax, &RectTransform::SetOffsetMax>("offsetMax")
      .prop<[](const RectTransform& self) { return self.LocalRect(); }>("rect");
  r.cls<engine::Rect>("Engine.Rect").ctor<float, float, float, float>(0, 0, 0, 0);
}

void BindCanvases(lua::Registry& r) {
  r.cls<Canvas, Component>(paths::Canvas)
      .prop<&Canvas::renderMode>("renderMode")
      .prop<&Canvas::worldCamera>("worldCamera")
      .prop<&Canvas::planeDistance>("planeDistance")
      .prop<&Canvas::ScaleFactor, &Canvas::SetScaleFactor>("scaleFactor")
      .prop<&Canvas::OverridesSorting, &Canvas::SetOverrideSorting>("overrideSorting")
      .prop<[](const Canvas& self) { return self.sortingLayerName; },
            [](Canvas& self, const std::string& name) { self.sortingLayerName = name; }>("sortingLayerName")
      .prop<[](const Canvas& self) { return self.sortingOrder; }, [](Canvas& self, int order) { self.sortingOrder = order; }>("sortingOrder");
  r.cls<CanvasGroup, Component>(paths::CanvasGroup)
      .prop<&CanvasGroup::alpha>("alpha")
      .prop<&CanvasGroup::interactable>("interactable")
      .prop<&CanvasGroup::blocksRaycasts>("blocksRaycasts");
  r.enumeration<CanvasMode>("Engine.RenderMode", {{"Overlay", CanvasMode::Overlay}, {"Camera", CanvasMode::Camera}, {"World", CanvasMode::World}});
  r.cls<Mask, Component>(paths::Mask).prop<&Mask::ShowMaskGraphic, &Mask::SetShowMaskGraphic>("showMaskGraphic");
}

void BindGraphics(lua::Registry& r) {
  r.cls<Graphic, Component>(paths::Graphic)
      .prop<[](const Graphic& self) { return self.GetColor(); }, [](Graphic& self, Color color) { self.SetColor(color); }>("color")
      .prop<&Graphic::raycastTarget>("raycastTarget")
      .prop<[](const Graphic& self) { return self.GetRect(); }>("rectTransform");
  r.cls<UiImage, Graphic>(paths::Image)
      .prop<&UiImage::GetSprite, &UiImage::SetSprite>("sprite")
      .prop<&UiImage::Type, &UiImage::SetType>("type")
      .prop<&UiImage::FillAmount, &UiImage::SetFillAmount>("fillAmount")
      .fn<&UiImage::SetNativeSize>("SetNativeSize");
  r.enumeration<ImageType>("Engine.ImageType", {{"Simple", ImageType::Simple}, {"Sliced", ImageType::Sliced},
                                                {"Tiled", ImageType::Tiled}, {"Filled", ImageType::Filled}});
  r.cls<RawImage, Graphic>(paths::RawImage)
      .prop<&RawImage::texture>("texture")
      .prop<[](const RawImage& self) { return self.UvRect(); }, &RawImage::SetUvRect>("uvRect");
  r.cls<Text, Graphic>(paths::Text)
      .prop<[](const Text& self) { return self.GetText(); }, [](Text& self, const std::string& text) { self.SetText(text); }>("text")
      .prop<&Text::GetFont, &Text::SetFont>("font")
      .prop<&Text::FontSize, &Text::SetFontSize>("fontSize")
      .prop<&Text::GetFontStyle, &Text::SetFontStyle>("fontStyle")
      .prop<&Text::LineSpacing, &Text::SetLineSpacing>("lineSpacing")
      .prop<&Text::Alignment, &Text::SetAlignment>("alignment")
      .prop<&Text::SupportRichText, &Text::SetSupportRichText>("supportRichText")
      .prop<&Text::GetHorizontalOverflow, &Text::SetHorizontalOverflow>("horizontalOverflow")
      .prop<&Text::GetVerticalOverflow, &Text::SetVerticalOverflow>("verticalOverflow")
      .prop<&Text::ResizeTextForBestFit, &Text::SetResizeTextForBestFit>("resizeTextForBestFit")
      .prop<[](const Text& self) { return self.PreferredSize(Axis::Horizontal); }>("preferredWidth")
      .prop<[](const Text& self) { return self.PreferredSize(Axis::Vertical); }>("preferredHeight");
  r.cls<Outline, Component>("Engine.Outline").prop<&Outline::EffectColor, &Outline::SetEffectColor>("effectColor");
  r.enumeration<TextAnchor>("Engine.TextAnchor",
                            {{"UpperLeft", TextAnchor::UpperLeft}, {"UpperCenter", TextAnchor::UpperCenter},
                             {"UpperRight", TextAnchor::UpperRight}, {"MiddleLeft", TextAnchor::MiddleLeft},
                             {"MiddleCenter", TextAnchor::MiddleCenter}, {"MiddleRight", TextAnchor::MiddleRight},
                             {"LowerLeft", TextAnchor::LowerLeft}, {"LowerCenter", TextAnchor::LowerCenter},
                             {"LowerRight", TextAnchor::LowerRight}});
  r.enumeration<FontStyle>("Engine.FontStyle", {{"Normal", FontStyle::Normal}, {"Bold", FontStyle::Bold},
                                                {"Italic", FontStyle::Italic}, {"BoldAndItalic", FontStyle::BoldAndItalic}});
}

// What a game that plays itself says here, the screen reports in the next frame.
void BindInput(lua::Registry& r) {
  r.cls<Input>("Engine.Input").fn<[](int finger, Vector2 position, TouchPhase phase) {
    Player::Post([touch = Touch{finger, position, phase}] {
      auto& touches = Part<Input>().touches;
      std::erase_if(touches, [&](const Touch& old) { return old.fingerId == touch.fingerId; });
      touches.push_back(touch);
    });
  }>("Touch");
}

void BindControls(lua::Registry& r) {
  BindEvent<>(r, "Engine.Event");
  BindEvent<bool>(r, "Engine.BoolEvent");
  BindEvent<float>(r, "Engine.FloatEvent");
  BindEvent<const std::string&>(r, "Engine.TextEvent");
  BindEvent<Vector2>(r, "Engine.Vector2Event");
  r.cls<PointerEventData>(paths::PointerEventData)
      .prop<&PointerEventData::pointerId>("pointerId")
      .prop<&PointerEventData::position>("position")
      .prop<&PointerEventData::delta>("delta")
      .prop<&PointerEventData::pressPosition>("pressPosition")
      .prop<&PointerEventData::clickCount>("clickCount")
      .prop<&PointerEventData::dragging>("dragging")
      .prop<&PointerEventData::pointerEnter>("pointerEnter")
      .prop<&PointerEventData::pointerPress>("pointerPress")
      .prop<&PointerEventData::pointerDrag>("pointerDrag");
  r.cls<Selectable, Component>(paths::Selectable)
      .prop<&Selectable::Interactable, &Selectable::SetInteractable>("interactable")
      .prop<&Selectable::targetGraphic>("targetGraphic")
      .prop<&Selectable::transition>("transition")
      .fn<&Selectable::Select>("Select");
  r.cls<Button, Selectable>(paths::Button).prop<&EventOf<&Button::onClick>::Get>("onClick");
  r.cls<ToggleGroup, Component>(paths::ToggleGroup)
      .prop<&ToggleGroup::allowSwitchOff>("allowSwitchOff")
      .fn<&ToggleGroup::AnyTogglesOn>("AnyTogglesOn")
      .fn<&ToggleGroup::SetAllTogglesOff>("SetAllTogglesOff");
  r.cls<Toggle, Selectable>(paths::Toggle)
      .prop<&Toggle::IsOn, [](Toggle& self, bool isOn) { self.SetIsOn(isOn); }>("isOn")
      .prop<&Toggle::Group, &Toggle::SetGroup>("group")
      .prop<&Toggle::graphic>("graphic")
      .prop<&EventOf<&Toggle::onValueChanged>::Get>("onValueChanged");
  r.cls<Slider, Selectable>(paths::Slider)
      .prop<&Slider::Value, [](Slider& self, float value) { self.SetValue(value); }>("value")
      .prop<&Slider::NormalizedValue, &Slider::SetNormalizedValue>("normalizedValue")
      .prop<&Slider::MinValue, &Slider::SetMinValue>("minValue")
      .prop<&Slider::MaxValue, &Slider::SetMaxValue>("maxValue")
      .prop<&Slider::WholeNumbers, &Slider::SetWholeNumbers>("wholeNumbers")
      .prop<&Slider::fillRect>("fillRect")
      .prop<&Slider::handleRect>("handleRect")
      .prop<&EventOf<&Slider::onValueChanged>::Get>("onValueChanged");
  r.cls<ScrollRect, Component>(paths::ScrollRect)
      .prop<&ScrollRect::content>("content")
      .prop<&ScrollRect::viewport>("viewport")
      .prop<&ScrollRect::horizontal>("horizontal")
      .prop<&ScrollRect::vertical>("vertical")
      .prop<&ScrollRect::NormalizedPosition, &ScrollRect::SetNormalizedPosition>("normalizedPosition")
      .prop<&EventOf<&ScrollRect::onValueChanged>::Get>("onValueChanged");
  r.cls<InputField, Selectable>(paths::InputField)
      .prop<&InputField::GetText, [](InputField& self, const std::string& text) { self.SetText(text); }>("text")
      .prop<&InputField::characterLimit>("characterLimit")
      .prop<&InputField::inputType>("inputType")
      .prop<&InputField::textComponent>("textComponent")
      .prop<&InputField::placeholder>("placeholder")
      .prop<&InputField::IsFocused>("isFocused")
      .fn<&InputField::ActivateInputField>("ActivateInputField")
      .prop<&EventOf<&InputField::onValueChanged>::Get>("onValueChanged")
      .prop<&EventOf<&InputField::onEndEdit>::Get>("onEndEdit");
}

// A field whose owner wants to hear of changes.
template <auto Field> struct FieldOf;
template <class T, class V, V T::*Field>
struct FieldOf<Field> {
  static V Get(const T& self) { return self.*Field; }
  static void Set(T& self, V value) {
    self.*Field = std::move(value);
    self.OnFieldsChanged();
  }
};

void BindLayouts(lua::Registry& r) {
  const auto fields = []<auto... Field>(auto cls, auto... names) {
    (cls.template prop<&FieldOf<Field>::Get, &FieldOf<Field>::Set>(names), ...);
  };
  fields.operator()<&LayoutGroup::padding, &LayoutGroup::childAlignment>(
      r.cls<LayoutGroup, Component>(paths::LayoutGroup), "padding", "childAlignment");
  fields.operator()<&LinearLayoutGroup::spacing, &LinearLayoutGroup::childControlWidth, &LinearLayoutGroup::childControlHeight,
                    &LinearLayoutGroup::childForceExpandWidth, &LinearLayoutGroup::childForceExpandHeight>(
      r.cls<LinearLayoutGroup, LayoutGroup>(paths::LinearLayoutGroup), "spacing", "childControlWidth", "childControlHeight",
      "childForceExpandWidth", "childForceExpandHeight");
  r.cls<HorizontalLayoutGroup, LinearLayoutGroup>(paths::HorizontalLayoutGroup);
  r.cls<VerticalLayoutGroup, LinearLayoutGroup>(paths::VerticalLayoutGroup);
  fields.operator()<&GridLayoutGroup::cellSize, &GridLayoutGroup::spacing>(
      r.cls<GridLayoutGroup, LayoutGroup>(paths::GridLayoutGroup), "cellSize", "spacing");
  fields.operator()<&LayoutElement::ignoreLayout, &LayoutElement::minWidth, &LayoutElement::minHeight,
                    &LayoutElement::preferredWidth, &LayoutElement::preferredHeight>(
      r.cls<LayoutElement, Component>(paths::LayoutElement), "ignoreLayout", "minWidth", "minHeight", "preferredWidth",
      "preferredHeight");
  fields.operator()<&ContentSizeFitter::horizontalFit, &ContentSizeFitter::verticalFit>(
      r.cls<ContentSizeFitter, Component>(paths::ContentSizeFitter), "horizontalFit", "verticalFit");
}

}  // namespace

void BindEngineUi(lua::Registry& r) {
  BindObjects(r);
  BindCanvases(r);
  BindGraphics(r);
  BindInput(r);
  BindControls(r);
  BindLayouts(r);
}

}  // namespace core
