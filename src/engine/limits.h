// How much from outside is too much: an answer without end, or a small archive that unpacks to a large one, must fill
// neither memory nor disk. Part of the player; main thread only.
#pragma once

#include <cstdint>

namespace engine {

struct Limits {
  int64_t answer = 256 << 20;       // bytes of an answer that is kept in memory
  int64_t file = int64_t(8) << 30;  // of one that goes into a file
  int64_t unpacked = 512 << 20;     // of what comes out of compressed bytes

  // Of a file whose size is known from a list, which may be a little wrong; 0 or less = unknown.
  int64_t FileOf(int64_t listedSize) const { return listedSize > 0 ? 2 * listedSize + (1 << 20) : file; }
};

}  // namespace engine
