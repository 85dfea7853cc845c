#include "engine/graphics/camera.h"

#include "engine/parts.h"
#include "engine/screen.h"
#include "engine/transform.h"

namespace engine {

static Vector2 ScreenSize() {
  const Screen& screen = Part<Screen>();
  return {float(screen.width), float(screen.height)};
}

Vector2 Camera::Extent(float distance) const {
  const Vector2 screen = ScreenSize();
  const float height = orthographic ? orthographicSize : distance * std::tan(fieldOfView * 0.5f * Deg2Rad);
  return {height * screen.x / screen.y, height};
}

Vector3 Camera::WorldToViewportPoint(Vector3 world) const {
  const Vector3 seen = GetTransform().Rotation().Inverse() * (world - GetTransform().Position());
  const Vector2 extent = Extent(seen.z);
  if (extent.x == 0 || extent.y == 0) return {};
  return {0.5f + seen.x / extent.x / 2, 0.5f + seen.y / extent.y / 2, seen.z};
}

Vector3 Camera::ViewportToWorldPoint(Vector3 viewport) const {
  const Vector2 extent = Extent(viewport.z);
  const Vector3 seen{(viewport.x - 0.5f) * 2 * extent.x, (viewport.y - 0.5f) * 2 * extent.y, viewport.z};
  return GetTransform().Position() + GetTransform().Rotation() * seen;
}

Vector3 Camera::ScreenToViewportPoint(Vector3 screen) const {
  const Vector2 size = ScreenSize();
  return {screen.x / size.x, screen.y / size.y, screen.z};
}

Vector3 Camera::ViewportToScreenPoint(Vector3 viewport) const {
  const Vector2 size = ScreenSize();
  return {viewport.x * size.x, viewport.y * size.y, viewport.z};
}

Vector3 Camera::WorldToScreenPoint(Vector3 world) const { return ViewportToScreenPoint(WorldToViewportPoint(world)); }
Vector3 Camera::ScreenToWorldPoint(Vector3 screen) const { return ViewportToWorldPoint(ScreenToViewportPoint(screen)); }

Ray Camera::ScreenPointToRay(Vector2 screen) const {
  const Vector3 origin = ScreenToWorldPoint({screen.x, screen.y, 0});
  const Vector3 direction = ScreenToWorldPoint({screen.x, screen.y, 1}) - origin;
  return {origin, direction * (1 / direction.Length())};
}

}  // namespace engine
