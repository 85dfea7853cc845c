// Land as the game server keeps it: chunks of 64 x 64 cells, 512 bytes each, column by column. A column has 8 bytes,
// the lowest rows first; inside a byte the highest bit is the lowest row. `LandBake` fills one to make the server's
// files.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "terrain/land/land_data.h"

namespace terrain {

// The cells that are played on. Right and top belong to it, the bottom row doesn't.
struct CellArea {
  int32_t left = 0, right = 0, bottom = 0, top = 0;
  bool Contains(int64_t x, int64_t y) const { return x >= left && x <= right && y > bottom && y <= top; }
};

struct SceneChunkCell {
  int32_t chundId = 0;
  std::array<uint8_t, 64 * 8> chunkInfo{};
  bool isAny = false;  // whether a cell in there is solid

  std::string_view Bytes() const { return {reinterpret_cast<const char*>(chunkInfo.data()), chunkInfo.size()}; }
  std::string ToString() const;
};

class SceneChunkInfo {
 public:
  SceneChunkInfo(LandSize size, const CellArea& border);

  int32_t getChunkCount() const { return int32_t(cells.size()); }
  bool isInBorder(int32_t x, int32_t y) const { return _border.Contains(x, y); }
  // Eight rows of a column, the lowest bit first; `y` is a multiple of eight. Leaves out what lies beyond the border.
  // Throws std::out_of_range for cells that have no chunk.
  void Mark(int32_t x, int32_t y, uint8_t rows);

  std::string ToString() const;

  std::vector<SceneChunkCell> cells;  // by id: upward, then to the right

 private:
  LandSize _size;
  int32_t _cellHeight;  // chunks above each other
  CellArea _border;
};

}  // namespace terrain
