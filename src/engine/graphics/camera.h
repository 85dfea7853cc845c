// Looks along its object's forward axis and knows where on the screen each point of the world appears. Points of the
// screen are in pixels, points of the viewport run from 0 to 1, both from the lower left corner; their z is the distance
// in front of the camera.
#pragma once

#include "engine/component.h"
#include "engine/math.h"

namespace engine {

struct Ray {
  Vector3 origin, direction;
};

class Camera : public Component {
 public:
  static void Fields(auto& f) {
    f("orthographic", &Camera::orthographic);
    f("orthographicSize", &Camera::orthographicSize);
    f("fieldOfView", &Camera::fieldOfView);
  }

  bool orthographic = false;
  float orthographicSize = 5;  // half of the height that is seen
  float fieldOfView = 60;      // from bottom to top, in degrees

  // (0, 0, 0) for a point beside a perspective camera, which appears nowhere.
  Vector3 WorldToViewportPoint(Vector3 world) const;
  Vector3 ViewportToWorldPoint(Vector3 viewport) const;
  Vector3 WorldToScreenPoint(Vector3 world) const;
  Vector3 ScreenToWorldPoint(Vector3 screen) const;
  Vector3 ScreenToViewportPoint(Vector3 screen) const;
  Vector3 ViewportToScreenPoint(Vector3 viewport) const;
  Ray ScreenPointToRay(Vector2 screen) const;

 private:
  // Half of what is seen at that distance.
  Vector2 Extent(float distance) const;
};

}  // namespace engine
