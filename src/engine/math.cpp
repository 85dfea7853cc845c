#include "engine/math.h"

#include <algorithm>
#include <charconv>
#include <cstdint>

namespace engine {

std::optional<Color> Color::FromText(std::string_view text) {
  uint32_t bits = 0;
  if ((text.size() != 7 && text.size() != 9) || text[0] != '#' ||
      std::from_chars(text.data() + 1, text.data() + text.size(), bits, 16).ptr != text.data() + text.size())
    return std::nullopt;
  if (text.size() == 7) bits = bits << 8 | 0xff;
  const auto part = [bits](int shift) { return float(bits >> shift & 0xff) / 255; };
  return Color{part(24), part(16), part(8), part(0)};
}

Quaternion Quaternion::Normalized() const {
  const float length = std::sqrt(x * x + y * y + z * z + w * w);
  if (length < 1e-12f) return {};
  return {x / length, y / length, z / length, w / length};
}

Quaternion Quaternion::AngleAxis(float degrees, Vector3 axis) {
  const float length = axis.Length();
  if (length < 1e-12f) return {};
  const float half = degrees * Deg2Rad * 0.5f;
  const Vector3 v = axis * (std::sin(half) / length);
  return {v.x, v.y, v.z, std::cos(half)};
}

Quaternion Quaternion::FromEuler(Vector3 degrees) {
  return AngleAxis(degrees.y, {0, 1, 0}) * AngleAxis(degrees.x, {1, 0, 0}) * AngleAxis(degrees.z, {0, 0, 1});
}

Vector3 Quaternion::ToEuler() const {
  const float sinX = std::clamp(2.0f * (w * x - y * z), -1.0f, 1.0f);
  Vector3 radians;
  if (std::abs(sinX) > 0.999999f) {
    // Looking straight up or down only the sum of the other two turns is known: give it all to y.
    radians = {std::copysign(std::numbers::pi_v<float> / 2, sinX), 2.0f * std::atan2(y, w), 0};
  } else {
    radians = {std::asin(sinX), std::atan2(2.0f * (x * z + w * y), 1.0f - 2.0f * (x * x + y * y)),
               std::atan2(2.0f * (x * y + w * z), 1.0f - 2.0f * (x * x + z * z))};
  }
  const auto wrap = [](float angle) {
    angle *= Rad2Deg;
    if (angle < 0) angle += 360.0f;
    return angle >= 360.0f ? 0.0f : angle;
  };
  return {wrap(radians.x), wrap(radians.y), wrap(radians.z)};
}

}  // namespace engine
