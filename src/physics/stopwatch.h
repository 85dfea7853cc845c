// Measures the parts of a step for the world's profile.
#pragma once

#include <chrono>

namespace physics {

class Stopwatch {
 public:
  // Returns the milliseconds since the last call, or at the first call since the construction.
  float Lap() {
    const auto now = std::chrono::steady_clock::now();
    const std::chrono::duration<float, std::milli> time = now - _start;
    _start = now;
    return time.count();
  }

 private:
  std::chrono::steady_clock::time_point _start = std::chrono::steady_clock::now();
};

}  // namespace physics
