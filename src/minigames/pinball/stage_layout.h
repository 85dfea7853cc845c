// What the scripts describe a stage with, two JSON texts: which shapes and props stand on the board and come later, and
// which balls the player has. The members are the keys of the texts; one that is missing stays 0 or empty.
//
//   {"initial_units": [{"x": 0.5, "y": 0.5, "prop_id": 7011005, "hp": 10, "move_distance": 0.05}],
//    "waves": [{"units": [{"x": 0.2, "y": 0.8, "hp": 20}]}]}
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace minigames {

// A number on the board to shoot at.
struct UnitData {
  static void Fields(auto& f) {
    f("x", &UnitData::x); f("y", &UnitData::y); f("w", &UnitData::w); f("h", &UnitData::h);
    f("angle", &UnitData::angle);
    f("prop_id", &UnitData::prop_id);
    f("move_distance", &UnitData::move_distance);
    f("death_fx_id", &UnitData::death_fx_id);
    f("role", &UnitData::role);
    f("hp", &UnitData::hp);
  }
  float x = 0, y = 0;  // shares of the field, from its upper left corner
  float w = 0, h = 0;  // in pixels, 128 of which are the template's size; 0 = as that
  float angle = 0;
  int32_t prop_id = 0;
  float move_distance = 0;  // how far it rises each turn, in shares of the field's height
  std::string death_fx_id, role;
  int32_t hp = 0;
};

// What happens around a prop when it is collected.
struct PropEffectData {
  static void Fields(auto& f) {
    f("add_ball", &PropEffectData::add_ball);
    f("destroy", &PropEffectData::destroy);
    f("effect_r", &PropEffectData::effect_r);
    f("boom_effect", &PropEffectData::boom_effect);
  }
  int32_t add_ball = 0;     // balls more from the next turn on
  int32_t destroy = 0;      // shapes go within this radius, in units of the field
  float effect_r = 0;       // the explosion's radius, in pixels of the screen
  int32_t boom_effect = 0;  // its damage; with one, nothing is destroyed outright

  bool IsStrong() const { return boom_effect > 0 || destroy > 0; }
};

struct PropData {
  static void Fields(auto& f) {
    f("type", &PropData::type);
    f("label", &PropData::label);
    f("icon", &PropData::icon);
    f("x", &PropData::x); f("y", &PropData::y); f("w", &PropData::w); f("h", &PropData::h);
    f("angle", &PropData::angle);
    f("prop_id", &PropData::prop_id);
    f("prop_type", &PropData::prop_type);
    f("hp", &PropData::hp);
    f("move_distance", &PropData::move_distance);
    f("death_fx_id", &PropData::death_fx_id);
    f("effect", &PropData::effect);
  }
  std::string type, label, icon;
  float x = 0, y = 0, w = 0, h = 0, angle = 0;
  int32_t prop_id = 0, prop_type = 0;
  int32_t hp = 0;  // 0 = the first touch collects it
  float move_distance = 0;
  std::string death_fx_id;
  std::vector<PropEffectData> effect;
};

struct WaveData {
  static void Fields(auto& f) {
    f("wave_index", &WaveData::wave_index);
    f("units", &WaveData::units);
    f("props", &WaveData::props);
  }
  int32_t wave_index = 0;
  std::vector<UnitData> units;
  std::vector<PropData> props;
};

struct StageLayout {
  static void Fields(auto& f) {
    f("initial_units", &StageLayout::initial_units);
    f("initial_props", &StageLayout::initial_props);
    f("waves", &StageLayout::waves);
  }
  std::vector<UnitData> initial_units;
  std::vector<PropData> initial_props;
  std::vector<WaveData> waves;  // one a turn, from the second turn on
};

// What tells one ball from another.
struct BallData {
  int32_t ballId = 0;
  int32_t baseDamage = 1;     // at least 1
  int32_t spriteVariant = 1;  // 2 = the enhanced look

  static BallData Of(int32_t id, int32_t damage, int32_t variant) {
    return {id, damage > 1 ? damage : 1, variant == 2 ? 2 : 1};
  }
};

struct BallLoadoutEntryData {
  static void Fields(auto& f) {
    f("ball_id", &BallLoadoutEntryData::ball_id);
    f("count", &BallLoadoutEntryData::count);
    f("base_damage", &BallLoadoutEntryData::base_damage);
    f("sprite_variant", &BallLoadoutEntryData::sprite_variant);
  }
  int32_t ball_id = 0, count = 0, base_damage = 0, sprite_variant = 0;

  BallData Ball() const { return BallData::Of(ball_id, base_damage, sprite_variant); }
};

struct BallLoadoutData {
  static void Fields(auto& f) {
    f("init_balls", &BallLoadoutData::init_balls);
    f("default_ball_id", &BallLoadoutData::default_ball_id);
    f("default_base_damage", &BallLoadoutData::default_base_damage);
    f("default_sprite_variant", &BallLoadoutData::default_sprite_variant);
  }
  std::vector<BallLoadoutEntryData> init_balls;
  int32_t default_ball_id = 0, default_base_damage = 0, default_sprite_variant = 0;

  BallData DefaultBall() const { return BallData::Of(default_ball_id, default_base_damage, default_sprite_variant); }
};

// None for texts that are no JSON object.
std::optional<StageLayout> ReadStageLayout(const std::string& json);
std::optional<BallLoadoutData> ReadBallLoadout(const std::string& json);

}  // namespace minigames
