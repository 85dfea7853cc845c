// A slider that mixes three things: its handle moves in a triangle, and each corner weighs the more the nearer it is.
// The weights make 1 together. In the middle there is a small zone that reports three zeros.
#pragma once

#include <array>
#include <cstdint>

#include "engine/callback.h"
#include "ui/control/free_slider.h"

namespace ui {

// a * x + b * y + c = 0
struct UITriangleLine {
  UITriangleLine(float a, float b, float c);
  static UITriangleLine FromPoints(engine::Vector2 A, engine::Vector2 B);

  float GetDistance(engine::Vector2 point) const;
  // Above the line, or right of an upright one.
  bool GetSide(engine::Vector2 point) const;

  friend bool operator==(const UITriangleLine&, const UITriangleLine&) = default;
  int32_t GetHashCode() const;

  float a, b, c;

 private:
  float _sqrtABPow, _invSqrtABPow;
};

struct TriangleResult {
  float a = 0, b = 0, c = 0;
  engine::Vector2 constrainedPoint;
};

// Equilateral, round the origin.
class UITriangle {
 public:
  explicit UITriangle(engine::Vector2 corner);

  const std::array<engine::Vector2, 3>& Corners() const { return _corners; }
  // For a point outside: the nearest corner, or a point of the side that it lies beyond.
  TriangleResult GetValueFor(engine::Vector2 point) const;
  // The middle for weights that make more than 1.
  engine::Vector2 GetConstrainedPointFromWeight(float a, float b, float c) const;

 private:
  std::array<engine::Vector2, 3> _corners;  // from the given one on clockwise
  std::array<UITriangleLine, 3> _lines;     // opposite the corner
  float _height;
};

using UITriangleSliderEvent = engine::CallbackList<void(float, float, float)>;

class UITriangleSlider : public FreeSlider {
 public:
  static void Fields(auto& f) {
    FreeSlider::Fields(f);
    engine::List<&UITriangleSlider::_minClamp, &UITriangleSlider::a, &UITriangleSlider::b, &UITriangleSlider::c,
                 &UITriangleSlider::_normalizedValueX, &UITriangleSlider::_normalizedValueY>(f);
  }

  float a = 0, b = 0, c = 0;  // written directly, they move nothing
  UITriangleSliderEvent onValueChanged;

  engine::RectTransform* rectTransform() const { return GetRect(); }
  // Weights that are all at most this count as the middle.
  float minClamp() const { return _minClamp; }

  // Ignored when they make more than 1.001 together. Three zeros mean the middle.
  void AssignValue(float newA, float newB, float newC);
  // Forgets all listeners. The handle moves with the next change.
  void ResetAll();
  void Rebuild() {}

 protected:
  engine::Vector2 HandlePlace() const override { return {_normalizedValueX, _normalizedValueY}; }
  void Follow(engine::Vector2 point, engine::Vector2 areaSize) override;

 private:
  // As large as the control's size allows.
  UITriangle Triangle() const;
  void MoveTo(engine::Vector2 pointFromMiddle, engine::Vector2 areaSize);

  float _minClamp = 0.34f;
  float _normalizedValueX = 0.5f, _normalizedValueY = 0.5f;
};

}  // namespace ui
