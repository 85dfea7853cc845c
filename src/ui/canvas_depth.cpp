#include "ui/canvas_depth.h"

#include <utility>

#include "engine/animation/particle_system.h"
#include "engine/graphics/renderer.h"
#include "engine/ui/canvas.h"
#include "engine/ui/event_system.h"

namespace ui {

void CanvasDepth::SetLayerAndOrder(std::string layerName, int32_t orderInLayer, bool ui, bool particle,
                                   int32_t offset) {
  sortingLayerName = std::move(layerName);
  order = orderInLayer;
  isUI = ui;
  isParticle = particle;
  orderOffset = offset;
  if (Owner().ActiveInHierarchy()) UpdateDepth();
}

void CanvasDepth::UpdateDepth() {
  if (order == _order && sortingLayerName == _sortingLayerName && orderOffset == _orderOffset) return;
  _order = order;
  _sortingLayerName = sortingLayerName;
  _orderOffset = orderOffset;
  SetDepth();
}

void CanvasDepth::SetDepth() {
  const auto sum = int32_t(uint32_t(order) + uint32_t(orderOffset));
  const auto sort = [&](engine::Drawable& drawn) {
    drawn.sortingOrder = sum;
    drawn.sortingLayerName = sortingLayerName;
  };
  if (isUI) {
    auto* canvas = Owner().GetComponent<engine::Canvas>();
    if (!canvas) {
      canvas = &Owner().AddComponent<engine::Canvas>();
      Owner().AddComponent<engine::GraphicRaycaster>();
    }
    canvas->SetOverrideSorting(true);
    sort(*canvas);
  } else {
    for (auto* renderer : Owner().GetComponentsInChildren<engine::Renderer>(true)) sort(*renderer);
  }
  if (!isParticle) return;
  for (auto* particles : Owner().GetComponentsInChildren<engine::ParticleSystem>(true))
    if (particles->shapeMeshRenderer) sort(*particles->shapeMeshRenderer);
}

}  // namespace ui
