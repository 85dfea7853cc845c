#include "ui/bindings.h"

#include "engine/component_type.h"
#include "ui/canvas_depth.h"
#include "ui/toolbox/wrappers.h"

namespace ui {

using engine::ComponentType;

void RegisterComponents() {
  ComponentType::Register<CanvasDepth>("CanvasDepth");
  ComponentType::Register<ImageWrapper>("Game.UI.ImageWrapper");
  ComponentType::Register<ParticleWrapper>("Game.UI.ParticleWrapper");
  ComponentType::Register<UIEffectElement>("UIEffectElement");
}

void BindUi(lua::Registry& registry) {
  RegisterComponents();
  BindBackground(registry);
  BindCanvasDepth(registry);
  BindToolbox(registry);
  BindTouch(registry);
  BindTouchAreas(registry);
}

}  // namespace ui
