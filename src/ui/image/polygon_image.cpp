#include "ui/image/polygon_image.h"

#include "engine/colliders/polygon_collider_2d.h"
#include "engine/graphics/camera.h"
#include "engine/scene/game_object.h"

namespace ui {

using namespace engine;

bool PolygonImage::IsRaycastLocationValid(Vector2 screenPoint, const Camera* eventCamera) const {
  const auto* polygon = Owner().GetComponent<PolygonCollider2D>();
  Vector3 world{screenPoint.x, screenPoint.y, 0};
  if (eventCamera) world = eventCamera->ScreenToWorldPoint(world);
  return polygon && polygon->OverlapPoint({world.x, world.y});
}

}  // namespace ui
