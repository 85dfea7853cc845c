#include "ui/bindings.h"

#include "engine/component_type.h"
#include "ui/canvas_depth.h"
#include "ui/image/button_raycast_through.h"
#include "ui/image/custom_mesh_image.h"
#include "ui/image/empty_raycast.h"
#include "ui/image/hole_mask.h"
#include "ui/image/line_graphics.h"
#include "ui/image/polygon_image.h"
#include "ui/object_recorder.h"
#include "ui/text/href_text.h"
#include "ui/text/text_ellipsis.h"
#include "ui/text/text_gradient.h"
#include "ui/text/u_text.h"
#include "ui/text/ui_label_multi_language.h"
#include "ui/toolbox/wrappers.h"

namespace ui {

using engine::ComponentType;

void RegisterComponents() {
  ComponentType::Register<ButtonRaycastThrough>("ButtonRaycastThrough");
  ComponentType::Register<CanvasDepth>("CanvasDepth");
  ComponentType::Register<CustomMeshImage>("CustomMeshImage");
  ComponentType::Register<CustomMeshRawImage>("CustomMeshRawImage");
  ComponentType::Register<EmptyRaycast>("EmptyRaycast");
  ComponentType::Register<HoleImage>("Halvent.HalventEngine.UI.HoleImage");
  ComponentType::Register<HoleMask>("Halvent.HalventEngine.UI.HoleMask");
  ComponentType::Register<HrefText>("HrefText");
  ComponentType::Register<ImageWrapper>("Game.UI.ImageWrapper");
  ComponentType::Register<ObjectRecorder>("ObjectRecorder");
  ComponentType::Register<ParticleWrapper>("Game.UI.ParticleWrapper");
  ComponentType::Register<PolygonClick>("PolygonClick");
  ComponentType::Register<PolygonImage>("PolygonImage");
  ComponentType::Register<TextEllipsis>("TextEllipsis");
  ComponentType::Register<TextGradient>("TextGradient");
  ComponentType::Register<UIEffectElement>("UIEffectElement");
  ComponentType::Register<UILabelMultiLanguage>("UILabelMultiLanguage");
  ComponentType::Register<UIMGCircleLine>("UIMGCircleLine");
  ComponentType::Register<UIMGPolygonLine>("UIMGPolygonLine");
  ComponentType::Register<UIMGStraightLine>("UIMGStraightLine");
  ComponentType::Register<UText>("UText");
}

void BindUi(lua::Registry& registry) {
  RegisterComponents();
  BindBackground(registry);
  BindCanvasDepth(registry);
  BindToolbox(registry);
  BindTouch(registry);
  BindTouchAreas(registry);
  BindViews(registry);
}

}  // namespace ui
