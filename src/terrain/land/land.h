// What fight scripts ask of the ground: where its surface is, how steep, how far a unit walks, whether a shot hits,
// where a line crosses into it. And it cuts craters.
//
//   land = Land.New()
//   land:init(landDatas, 60, 20, 10)
//   steps, x, y = land:walk_on_land(x, y, direction, 30, false)
//
// Places are cells, angles whole degrees. All functions throw std::logic_error while there is no land set.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <unordered_map>
#include <vector>

#include "engine/math.h"
#include "lua/convert.h"
#include "terrain/land/hole_land_data.h"
#include "terrain/land/land_data.h"

namespace terrain {

// One for all: the latest `Land::init` counts.
struct LandSettings {
  int32_t max_angle = 60;          // the steepest slope that can be walked up
  int32_t max_high_interval = 20;  // how far above or below a cell its surface is looked for, and the highest step
  int32_t cal_angle_sample_point_count = 10;  // columns that make a slope
};

class Land {
 public:
  static constexpr int32_t DirLeft = 2;  // any other direction is right

  void init(std::shared_ptr<LandDatas> land_data, int32_t max_angle, int32_t max_high_interval,
            int32_t sample_point_count);
  void destory();

  int32_t get_data(int32_t x, int32_t y) const { return Set().get_data(x, y); }
  void set_data(int32_t x, int32_t y, int32_t val) { Set().set_data(x, y, val); }
  static bool is_land_empty(int32_t value) { return (value & _empty_mask) == 0; }
  bool is_land_pos_empty(int32_t x, int32_t y) const { return is_land_empty(get_data(x, y)); }
  bool is_land_pos_can_destroy(int32_t x, int32_t y) const { return Set().is_land_can_destroy(x, y); }
  int32_t land_pos_impact(int32_t x, int32_t y, int32_t impact_value);

  LandPos world_to_land_pos(float x, float y) const;
  engine::Vector3 land_to_world_pos(int32_t x, int32_t y) const;

  // Along a straight flight of `time_cost`, looked at every `t_interval`.
  bool the_track_is_hit_land(int32_t start_x, int32_t start_y, int32_t end_x, int32_t end_y, float time_cost,
                             float t_interval) const;

  // How many steps were used, and where they end. A column costs one, and one more for each cell up or down. Into the
  // air the unit makes one step, at its height: falling is the caller's business. With `ignore_y` it makes no more than
  // one.
  int32_t walk_on_land(int32_t x, int32_t y, int32_t direction, int32_t total_steps, bool ignore_y,
                       lua::Out<int32_t>& ret_x, lua::Out<int32_t>& ret_y);
  // Whether the surface goes on without a high step; however steep.
  bool can_walk_ahead(int32_t start_x, int32_t start_y, int32_t direction, int32_t total_steps) const;

  // The surface of the column near this cell, or `LandPos::empty`.
  LandPos get_touch(int32_t x, int32_t y) const;
  // The first solid cell in that direction or, from a solid one, the last.
  LandPos get_touch_xy(int32_t x, int32_t y, int32_t dir_x, int32_t dir_y, int32_t search_interval) const;

  // Of the surface: 0 for level ground seen to the right, -180 to the left. Answers are kept until the next crater,
  // whatever else changes the ground.
  int32_t get_angle(int32_t x, int32_t y, int32_t direction);
  static int32_t get_angle_uni_id(int32_t x, int32_t y, int32_t direction);
  // Of any edge between solid and empty, floor or ceiling, that runs past this cell; 90 when there is none.
  int32_t get_land_edge_angle(int32_t x, int32_t y, int32_t direction);
  static bool is_beyond_max_angle(int32_t angle);
  // The direction of the line through these points: (1, slope), or (0, 0) without points.
  static engine::Vector2 calc_linear_ratio(std::span<const LandPos> poses);
  // From one direction to the other, in degrees; positive clockwise.
  static float vector_angle(engine::Vector2 from, engine::Vector2 to);

  // The first cell of a line that is empty, or solid; the line's end when there is none. Looks at every `step`-th cell
  // after the start, and at the end.
  bool find_land_cross_point(bool find_empty, int32_t from_x, int32_t from_y, int32_t to_x, int32_t to_y, int32_t step,
                             lua::Out<int32_t>& ret_x, lua::Out<int32_t>& ret_y) const;

  // Cuts a crater; the point that is hit lies at these percentages of its width and height. The answer is always false.
  bool destory_by_other_land_data(HoleLandData* other, int32_t impact_x, int32_t impact_y, int32_t impact_percent_x,
                                  int32_t impact_percent_y);

 private:
  static constexpr int32_t _empty_mask = 1;

  LandDatas& Set() const;
  // Of the samples.
  int32_t Angle(int32_t direction) const;

  std::shared_ptr<LandDatas> _land_data;
  std::vector<LandPos> _samplingPoses;  // kept for its memory
  std::unordered_map<int32_t, int32_t> _idToAngleDic;
};

}  // namespace terrain
