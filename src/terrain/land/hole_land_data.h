// The shape of a crater, which `Land` cuts out of the ground: for each column the runs of cells that go.
//
// Its file holds uint16 width and height, then a record for each column that has cells: uint16 column, uint16 count,
// and as many runs (a count of 0 is 1). A run is a uint32 with its lowest row in the high half and its highest in the
// low half.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace terrain {

class HoleLandData {
 public:
  // Throws std::runtime_error when even the size is missing. The rest is read at the first question, which throws when
  // it is damaged.
  explicit HoleLandData(std::string_view bytes);

  int32_t get_width() const { return _width; }
  int32_t get_height() const { return _height; }

  int32_t get_data(int32_t x, int32_t y);
  // The runs of a column; empty where the shape has none.
  std::span<const uint32_t> get_height_edge(int32_t x);

  void destory();

 private:
  void Parse();

  int32_t _width, _height;
  std::string _bytes;  // empty once they have been read
  // Most columns have a single run, which needs no list.
  std::unordered_map<int32_t, uint32_t> _x_one_edge;
  std::unordered_map<int32_t, std::vector<uint32_t>> _x_edge;
};

}  // namespace terrain
