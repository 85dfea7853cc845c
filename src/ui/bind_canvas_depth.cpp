#include "core/script/script_paths.h"
#include "ui/bindings.h"
#include "ui/canvas_depth.h"

namespace ui {

void BindCanvasDepth(lua::Registry& r) {
  using Depth = CanvasDepth;
  using Name = std::string;
  using Full = void (Depth::*)(Name, int32_t, bool, bool, int32_t);
  r.cls<Depth, engine::Component>(core::paths::CanvasDepth)
      .prop<&Depth::order>("order")
      .fn<&Depth::GetIsParticle>("GetIsParticle")
      .fn<&Depth::GetIsUI>("GetIsUI")
      .fn<&Depth::GetOrder>("GetOrder")
      .fn<&Depth::GetOrderOffset>("GetOrderOffset")
      .fn<&Depth::GetSortingLayerName>("GetSortingLayerName")
      .fn<&Depth::SetDepth>("SetDepth")
      .fn<&Depth::SetIsUI>("SetIsUI")
      .fn<&Depth::SetOrder>("SetOrder")
      .fn<&Depth::SetOrderOffset>("SetOrderOffset")
      .fn<static_cast<void (Depth::*)(Name)>(&Depth::SetLayerAndOrder)>("SetLayerAndOrder")
      .fn<static_cast<void (Depth::*)(Name, int32_t)>(&Depth::SetLayerAndOrder)>("SetLayerAndOrder")
      .fn<static_cast<void (Depth::*)(Name, int32_t, bool)>(&Depth::SetLayerAndOrder)>("SetLayerAndOrder")
      .fn<static_cast<void (Depth::*)(Name, int32_t, bool, bool)>(&Depth::SetLayerAndOrder)>("SetLayerAndOrder")
      .fn<static_cast<Full>(&Depth::SetLayerAndOrder)>("SetLayerAndOrder");
}

}  // namespace ui
