// Looks along its object's forward axis and knows where on the screen each point of the world appears. Points of the
// screen are in pixels, points of the viewport run from 0 to 1, both from the lower left corner; their z is the
// distance in front of the camera.
//
// The screen has no pixels. A camera's picture is drawn when somebody can see it: it has a target texture, a capture
// waits for it, or `Render` is called.
#pragma once

#include <optional>

#include "engine/callback.h"
#include "engine/graphics/graphics_fwd.h"
#include "engine/graphics/matrix.h"
#include "engine/graphics/render_target.h"
#include "engine/scene/component.h"

namespace engine {

struct Ray {
  Vector3 origin, direction;
};

enum class CameraClear { Skybox = 1, SolidColor, Depth, Nothing };
enum class CameraType { Game = 1, SceneView = 2, Preview = 4, Vr = 8, Reflection = 16 };
enum class OpaqueSortMode { Default, FrontToBack, NoDistanceSort };

class Camera : public Component {
 public:
  static void Fields(auto& f) {
    List<&Camera::orthographic, &Camera::orthographicSize, &Camera::fieldOfView, &Camera::nearClipPlane,
         &Camera::farClipPlane, &Camera::depth, &Camera::cullingMask, &Camera::clearFlags, &Camera::backgroundColor,
         &Camera::rect, &Camera::targetTexture, &Camera::allowHDR, &Camera::allowMSAA>(f);
  }

  bool orthographic = false;
  float orthographicSize = 5;  // half of the height that is seen
  float fieldOfView = 60;      // from bottom to top, in degrees
  float nearClipPlane = 0.3f, farClipPlane = 1000;
  float depth = 0;  // cameras draw in this order
  uint32_t cullingMask = ~0u;  // a bit for each layer that it sees
  CameraClear clearFlags = CameraClear::Skybox;
  Color backgroundColor{0.192f, 0.302f, 0.475f, 0};
  Rect rect{0, 0, 1, 1};  // the part of the target that it fills
  Ref<RenderTarget> targetTexture;
  bool allowHDR = true, allowMSAA = true, allowDynamicResolution = false;
  CameraType cameraType = CameraType::Game;
  OpaqueSortMode opaqueSortMode = OpaqueSortMode::Default;

  std::optional<float> aspect;              // width by height; else that of its pixels
  std::optional<Matrix4x4> cullingMatrix;   // decides in place of its own view what is drawn at all
  std::optional<Rect> scissor;              // in pixels of the target: nothing outside is touched, nor costs time

  // Called with the finished picture each time that the camera is drawn, to record copies of it.
  CallbackList<void(const TargetId& picture, CommandBuffer& commands)> captureActions;

  // Draws now, whether enabled or not; by the installed pipeline if there is one.
  void Render();

  // Of the whole target, and of its part in there.
  Vector2 TargetSize() const;
  Rect PixelRect() const;
  float Aspect() const;
  Matrix4x4 WorldToCameraMatrix() const;
  Matrix4x4 ProjectionMatrix() const;
  bool Sees(int layer) const { return cullingMask >> layer & 1; }

  // (0, 0, 0) for a point beside a perspective camera, which appears nowhere.
  Vector3 WorldToViewportPoint(Vector3 world) const;
  Vector3 ViewportToWorldPoint(Vector3 viewport) const;
  Vector3 WorldToScreenPoint(Vector3 world) const;
  Vector3 ScreenToWorldPoint(Vector3 screen) const;
  Vector3 ScreenToViewportPoint(Vector3 screen) const;
  Vector3 ViewportToScreenPoint(Vector3 viewport) const;
  Ray ScreenPointToRay(Vector2 screen) const;

  void OnEnable() override;
  void OnDisable() override;

 private:
  // Half of what is seen at that distance.
  Vector2 Extent(float distance) const;
};

}  // namespace engine
