#include "ui/bindings.h"

#include "engine/component_type.h"
#include "ui/canvas_depth.h"

namespace ui {

using engine::ComponentType;

void RegisterComponents() {
  ComponentType::Register<CanvasDepth>("CanvasDepth");
}

void BindUi(lua::Registry& registry) {
  RegisterComponents();
  BindBackground(registry);
  BindCanvasDepth(registry);
}

}  // namespace ui
