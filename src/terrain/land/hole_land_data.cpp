#include "terrain/land/hole_land_data.h"

#include <algorithm>
#include <stdexcept>

#include "engine/byte_reader.h"

namespace terrain {

HoleLandData::HoleLandData(std::string_view bytes) {
  engine::ByteReader in(bytes);
  _width = in.Read<uint16_t>();
  _height = in.Read<uint16_t>();
  if (in.Failed()) throw std::runtime_error("no crater shape: " + std::to_string(bytes.size()) + " bytes");
  _bytes = bytes.substr(in.Position());
}

void HoleLandData::Parse() {
  decltype(_x_one_edge) single;
  decltype(_x_edge) several;
  engine::ByteReader in(_bytes);
  while (in.Left()) {
    const int32_t x = in.Read<uint16_t>();
    std::vector<uint32_t> runs(std::max<size_t>(in.Read<uint16_t>(), 1));
    for (uint32_t& run : runs) run = in.Read<uint32_t>();
    const bool isNew = !single.contains(x) && !several.contains(x);
    if (in.Failed() || !isNew) throw std::runtime_error("damaged crater shape at column " + std::to_string(x));
    if (runs.size() == 1) single.emplace(x, runs[0]);
    else several.emplace(x, std::move(runs));
  }
  _x_one_edge = std::move(single);
  _x_edge = std::move(several);
  _bytes.clear();
}

std::span<const uint32_t> HoleLandData::get_height_edge(int32_t x) {
  if (!_bytes.empty()) Parse();
  if (const auto one = _x_one_edge.find(x); one != _x_one_edge.end()) return {&one->second, 1};
  if (const auto several = _x_edge.find(x); several != _x_edge.end()) return several->second;
  return {};
}

int32_t HoleLandData::get_data(int32_t x, int32_t y) {
  if (x < 0 || y < 0 || x >= _width || y >= _height) return 0;
  return std::ranges::any_of(get_height_edge(x), [row = uint32_t(y)](uint32_t run) {
    return row >= run >> 16 && row <= (run & 0xffff);
  });
}

void HoleLandData::destory() {
  _bytes.clear();
  _x_one_edge.clear();
  _x_edge.clear();
}

}  // namespace terrain
