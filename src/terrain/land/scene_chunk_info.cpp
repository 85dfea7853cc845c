#include "terrain/land/scene_chunk_info.h"

#include <stdexcept>

namespace terrain {

SceneChunkInfo::SceneChunkInfo(LandSize size, const CellArea& border)
    : cells(size_t((size.width + 63) / 64) * size_t((size.height + 63) / 64)),
      _size(size), _cellHeight((size.height + 63) / 64), _border(border) {
  for (int32_t id = 0; SceneChunkCell& cell : cells) cell.chundId = id++;
}

void SceneChunkInfo::Mark(int32_t x, int32_t y, uint8_t rows) {
  uint8_t marked = 0;  // the highest bit is the lowest row
  for (int32_t row = 0; rows >> row; ++row)
    if (rows >> row & 1 && isInBorder(x, y + row)) marked = uint8_t(marked | 0x80 >> row);
  if (!marked) return;
  const int64_t id = int64_t(x / 64) * _cellHeight + y / 64;
  if (x < 0 || y < 0 || y / 64 >= _cellHeight || id >= getChunkCount())
    throw std::out_of_range("mark pos " + std::to_string(x) + "," + std::to_string(y) + " - " +
                            std::to_string(_size.width) + ", " + std::to_string(_size.height) +
                            " - there is no such chunk");
  SceneChunkCell& cell = cells[size_t(id)];
  uint8_t& place = cell.chunkInfo[size_t(x % 64 * 8 + y % 64 / 8)];
  place = uint8_t(place | marked);
  cell.isAny = true;
}

std::string SceneChunkCell::ToString() const {
  std::string text = "{" + std::to_string(chundId) + ",<<";
  for (size_t i = 0; i < chunkInfo.size(); ++i) text += (i ? "," : "") + std::to_string(chunkInfo[i]);
  return text + ">>}";
}

std::string SceneChunkInfo::ToString() const {
  std::string text;
  for (const SceneChunkCell& cell : cells)
    if (cell.isAny) text += (text.empty() ? "" : "\n,") + cell.ToString();
  return "[\n" + text + "\n]";
}

}  // namespace terrain
