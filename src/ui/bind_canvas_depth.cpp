#include "ui/bindings.h"
#include "ui/canvas_depth.h"

namespace ui {

void BindCanvasDepth(lua::Registry& r) {
  using Depth = CanvasDepth;
  using Name = std::string;
  using Full = void (Depth::*)(Name, int32_t, bool, bool, int32_t);
  r.cls<Depth, engine::Component>()
      .members<&Depth::order, &Depth::GetIsParticle, &Depth::GetIsUI, &Depth::GetOrder, &Depth::GetOrderOffset,
               &Depth::GetSortingLayerName, &Depth::SetDepth, &Depth::SetIsUI, &Depth::SetOrder,
               &Depth::SetOrderOffset>()
      .fn<static_cast<void (Depth::*)(Name)>(&Depth::SetLayerAndOrder)>("SetLayerAndOrder")
      .fn<static_cast<void (Depth::*)(Name, int32_t)>(&Depth::SetLayerAndOrder)>("SetLayerAndOrder")
      .fn<static_cast<void (Depth::*)(Name, int32_t, bool)>(&Depth::SetLayerAndOrder)>("SetLayerAndOrder")
      .fn<static_cast<void (Depth::*)(Name, int32_t, bool, bool)>(&Depth::SetLayerAndOrder)>("SetLayerAndOrder")
      .fn<static_cast<Full>(&Depth::SetLayerAndOrder)>("SetLayerAndOrder");
}

}  // namespace ui
