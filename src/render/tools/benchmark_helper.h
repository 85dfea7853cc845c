// The strength of the device's graphics as one number, by which the game chooses its quality. Scripts start a
// measurement, read the score while it grows, and end it.
#pragma once

#include <cstdint>

#include "engine/parts.h"
#include "engine/scene/game_object.h"

namespace render {

class BenchmarkHelper {
 public:
  // Draws an ever larger picture until fewer than `goalFPS` frames pass in a second, on average over `numSampleFrames`.
  // It begins with that size and grows by `deltaScale` pixels a frame. A running measurement ends.
  static void BenchmarkStart(int32_t numSampleFrames, int32_t deltaScale, int32_t startSize, int32_t startScore,
                             float goalFPS);
  // How many pixels the device had drawn. Between two measurements, what this answered last; 0 before the first.
  static int32_t GetBenchmark();
  static void BenchmarkDispose();

 private:
  static BenchmarkHelper& Its() { return engine::Part<BenchmarkHelper>(); }
  engine::Ref<engine::GameObject> _benchmarkGO;
  int32_t _benchmarkScore = 0;
};

}  // namespace render
