// Two sources of numbers that look random and come out the same on every device: a walk over a fixed pool, and a linear
// congruential step whose state the caller keeps.
#pragma once

#include <cstdint>

#include "lua/convert.h"

namespace core {

class RandomUtils {
 public:
  static void InitSeed(int32_t seed);
  static void InitState();
  // 1 to 100, always the same for the same sum of user, kind and seed.
  static int32_t GetRandom(int32_t uid, int32_t random_type);
  static int32_t GetRandomInt();
  static float GetRandom();  // 0.01 to 1

  // A whole number from min to max, and the seed for the next call.
  static void RandBySeed(int32_t seed, double min, double max, lua::StrictOut<int32_t>& o_seed,
                         lua::StrictOut<double>& result);

 private:
  int32_t _randomSeed = 0;
  int32_t _pri_uid = 0;
};

}  // namespace core
