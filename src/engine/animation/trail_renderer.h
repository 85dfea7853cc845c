// A band that follows a moving object and fades. Nothing is drawn: it holds its settings, and knows how often it was
// cleared.
#pragma once

#include "engine/animation/curve.h"
#include "engine/graphics/renderer.h"

namespace engine {

class TrailRenderer : public Renderer {
 public:
  static void Fields(auto& f) {
    Renderer::Fields(f);
    List<&TrailRenderer::time, &TrailRenderer::widthMultiplier, &TrailRenderer::widthCurve, &TrailRenderer::startColor,
         &TrailRenderer::endColor, &TrailRenderer::minVertexDistance, &TrailRenderer::capVertices,
         &TrailRenderer::cornerVertices>(f);
  }

  float time = 5;  // seconds until a point of it is gone
  float widthMultiplier = 1;
  AnimationCurve widthCurve = AnimationCurve::Linear(0, 1, 1, 1);  // from the object, 0, to the end, 1
  Color startColor{1, 1, 1, 1}, endColor{1, 1, 1, 1};
  float minVertexDistance = 0.1f;
  int capVertices = 0, cornerVertices = 0;  // that make its ends and bends round

  // Takes the band away; it grows anew from where the object is.
  void Clear() { ++_clears; }
  int Clears() const { return _clears; }

  int PartCount() const override { return 0; }
  void Record(const Camera&, int, CommandBuffer&) override {}

 private:
  int _clears = 0;
};

}  // namespace engine
