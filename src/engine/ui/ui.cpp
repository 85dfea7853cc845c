#include "engine/ui/ui.h"

#include "engine/scene/component_type.h"
#include "engine/ui/canvas.h"
#include "engine/ui/event_system.h"
#include "engine/ui/input_field.h"
#include "engine/ui/layout.h"
#include "engine/ui/mask.h"
#include "engine/ui/outline.h"
#include "engine/ui/raw_image.h"
#include "engine/ui/scroll_rect.h"
#include "engine/ui/slider.h"
#include "engine/ui/text.h"
#include "engine/ui/toggle.h"
#include "engine/ui/ui_image.h"

namespace engine {

void RegisterUi() {
  ComponentType::Register<Button>("Button");
  ComponentType::Register<Canvas>("Canvas");
  ComponentType::Register<CanvasGroup>("CanvasGroup");
  ComponentType::Register<CanvasScaler>("CanvasScaler");
  ComponentType::Register<ContentSizeFitter>("ContentSizeFitter");
  ComponentType::Register<EventSystem>("EventSystem");
  ComponentType::Register<GraphicRaycaster>("GraphicRaycaster");
  ComponentType::Register<GridLayoutGroup>("GridLayoutGroup");
  ComponentType::Register<HorizontalLayoutGroup>("HorizontalLayoutGroup");
  ComponentType::Register<InputField>("InputField");
  ComponentType::Register<LayoutElement>("LayoutElement");
  ComponentType::Register<Mask>("Mask");
  ComponentType::Register<Outline>("Outline");
  ComponentType::Register<RawImage>("RawImage");
  ComponentType::Register<RectTransform>("RectTransform");
  ComponentType::Register<ScrollRect>("ScrollRect");
  ComponentType::Register<Slider>("Slider");
  ComponentType::Register<Text>("Text");
  ComponentType::Register<Toggle>("Toggle");
  ComponentType::Register<ToggleGroup>("ToggleGroup");
  ComponentType::Register<UiImage>("Image");
  ComponentType::Register<VerticalLayoutGroup>("VerticalLayoutGroup");
}

}  // namespace engine
