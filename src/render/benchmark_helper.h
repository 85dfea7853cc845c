// The strength of the device's graphics as one number, by which the game chooses its quality.
#pragma once

#include <cstdint>

namespace render {

class BenchmarkHelper {
 public:
  // Of the last measurement; 0 before the first.
  static int32_t GetBenchmark() { return _benchmarkScore; }

  inline static int32_t _benchmarkScore = 0;
};

}  // namespace render
