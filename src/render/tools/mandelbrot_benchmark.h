// One measurement, for `BenchmarkHelper`: an image whose every pixel costs a lot grows from frame to frame, and when it
// fills the screen another one begins on top, until the device is too slow.
#pragma once

#include <cstdint>
#include <vector>

#include "engine/graphics/material.h"
#include "engine/scene/component.h"
#include "engine/ui/rect_transform.h"

namespace render {

class MandelbrotBenchmark : public engine::Component {
 public:
  engine::Ref<engine::RectTransform> imageRect;  // the one that grows
  int32_t score = 0;
  int32_t numSampleFrames = 50;  // from 2 to 10000
  int32_t deltaScale = 1;
  float goalFPS = 20;

  void Begin();

  void OnFrame() override;
  void OnDisable() override;

 private:
  engine::Ref<engine::Material> _mandelbrotMaterial;
  std::vector<double> _lastFrameTimes;  // the newest first
  float _curFPS = -1;                   // -1 until it can be told
  int32_t _frameCount = 0;
  double _accumulatedScore = 0;  // of images that fill the screen
  bool _done = false, _valid = false;
};

}  // namespace render
