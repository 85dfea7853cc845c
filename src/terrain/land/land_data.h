// The ground of a fight as bits: each cell is solid or empty. A `LandDatas` is the whole of it, one or more pieces that
// may overlap; questions about walking, slopes and craters go to `Land`, which stands on it.
//
// Cells are counted from the lower left corner of the base land. Files come from `MapStudio`, numbers with the lowest
// byte first:
//   base land   float left, right, top, bottom (world); int16 width, height (cells)
//   piece       the same four floats; int16 left, bottom, right, top, width, height (cells); then the bits
//   piece that scripts place   int16 width, height; then the bits
// A column's bits lie together, the lowest row first, and the columns follow each other from the left. The lowest bit
// of a byte comes first.
#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <string_view>

#include "engine/math.h"

namespace terrain {

struct LandPos {
  int32_t x = 0, y = 0;
  static void Fields(auto& f) { engine::List<&LandPos::x, &LandPos::y>(f); }
  friend bool operator==(const LandPos&, const LandPos&) = default;
  static const LandPos empty;  // stands for no cell
};
inline constexpr LandPos LandPos::empty{-9999, -9999};

struct LandSize {
  int32_t width = 0, height = 0;
  static void Fields(auto& f) { engine::List<&LandSize::width, &LandSize::height>(f); }
  friend bool operator==(const LandSize&, const LandSize&) = default;
};

// In cells; the right column and the top row belong to it.
struct LandBorder {
  int32_t left = 0, right = 0, top = 0, bottom = 0;
  static void Fields(auto& f) {
    engine::List<&LandBorder::left, &LandBorder::right, &LandBorder::top, &LandBorder::bottom>(f);
  }
  friend bool operator==(const LandBorder&, const LandBorder&) = default;
  LandSize Size() const { return {int32_t(int64_t(right) - left), int32_t(int64_t(top) - bottom)}; }
};

// In units of the world.
struct LandWBorder {
  float left = 0, right = 0, top = 0, bottom = 0;
  static void Fields(auto& f) {
    engine::List<&LandWBorder::left, &LandWBorder::right, &LandWBorder::top, &LandWBorder::bottom>(f);
  }
  friend bool operator==(const LandWBorder&, const LandWBorder&) = default;
};

// The nearest whole number; a half goes to the even one.
int32_t RoundToCell(double value);

// One piece. The `direct_` functions are for cells inside of it: ask `is_within_border` first.
class LandData {
 public:
  // Both throw std::runtime_error for bytes that are no piece or hold fewer bits than they promise.
  explicit LandData(std::string bytes);
  LandData(std::string bytes, int32_t left, int32_t bottom);

  bool can_destroy = false;  // by craters and impacts

  LandSize land_size() const { return _land_size; }
  LandBorder land_border() const { return _land_border; }
  void set_left_bottom(int32_t left, int32_t bottom);
  bool is_within_border(int32_t x, int32_t y) const;

  int32_t direct_get_data(int32_t x, int32_t y) const;
  // Eight rows from `y` up, the lowest bit first. Those that the piece doesn't have are empty.
  uint8_t get_rows(int32_t x, int32_t y) const;
  void direct_set_data(int32_t x, int32_t y, int32_t val);
  int32_t direct_impact(int32_t x, int32_t y);
  // Empties the rows from `low` to `high` of a column, as far as the piece has them.
  void clear_run(int32_t x, int64_t low, int64_t high);

  const std::string& get_data() const { return _bytes; }

 private:
  int64_t get_array_index_by_pos(int32_t x, int64_t y, int32_t& bit) const;
  void CheckLength() const;

  std::string _bytes;
  int32_t _head_length;
  LandSize _land_size;
  LandBorder _land_border;
};

class LandDatas {
 public:
  // Takes a base land; throws std::runtime_error for anything shorter.
  explicit LandDatas(std::string_view bytes);

  LandWBorder land_w_border;
  LandSize land_size;
  engine::Vector2 world_to_land_factor;  // cells in a unit of the world

  // The piece under this id: the one that was there before, if any, else the new one.
  LandData& insert_land_data(int32_t id, std::string_view bytes);
  LandData& insert_land_data_with_pos(int32_t id, std::string_view bytes, int32_t land_left, int32_t land_bottom);
  // These throw std::out_of_range for an unknown id. They leave the current border as it is, until the next insertion.
  void del_land_data(int32_t id);
  void set_land_data_pos(int32_t id, int32_t center_x, int32_t center_y);
  void set_land_can_destroy(int32_t id, bool can_destroy);
  LandData* get_land_data_by_id(int32_t id);
  std::map<int32_t, LandData>& get_enum() { return _id_to_land_data_dic; }

  // Solid is 1, empty 0. Only pieces that can be destroyed change.
  int32_t get_data(int32_t x, int32_t y) const;
  void set_data(int32_t x, int32_t y, int32_t val);
  bool is_land_can_destroy(int32_t x, int32_t y) const;
  // In how many pieces the cell was solid.
  int32_t land_pos_impact(int32_t x, int32_t y);
  bool is_beyond_valid_data(int32_t x, int32_t y) const { return x >= land_size.width || y >= land_size.height; }

  // The part that is played on, set in units of the world.
  void SetMapBorder(float left, float right, float top, float bottom);
  LandBorder GetMapBorder() const { return _map_border; }
  LandSize GetMapSize() const { return _map_border.Size(); }

  // All that the pieces cover.
  LandBorder get_cur_lands_border();
  LandSize get_cur_lands_size() { return get_cur_lands_border().Size(); }

  void destory() { _id_to_land_data_dic.clear(); }

 private:
  template <class... Place>
  LandData& Insert(int32_t id, std::string_view bytes, Place... place);
  LandData& Piece(int32_t id);

  std::map<int32_t, LandData> _id_to_land_data_dic;
  LandBorder _map_border, _realtime_land_border;
  bool _need_recalculate_border = false;
};

}  // namespace terrain
