// The strength of the device's graphics as one number, by which the game chooses its quality.
#pragma once

#include <cstdint>

#include "engine/parts.h"

namespace render {

class BenchmarkHelper {
 public:
  // Of the last measurement; 0 before the first.
  static int32_t GetBenchmark() { return engine::Part<BenchmarkHelper>()._benchmarkScore; }

  int32_t _benchmarkScore = 0;
};

}  // namespace render
