// Texts as values: a number or a flag that can't be read is zero or false.
#pragma once

#include <algorithm>
#include <charconv>
#include <cmath>
#include <concepts>
#include <string>
#include <string_view>

namespace core {

class PrimitiveExtensions {
 public:
  // T is a text, a float, an int or a bool; other types have no text form and give their empty value.
  template <class T>
  static T ConvertToType(std::string_view input) {
    if constexpr (std::same_as<T, std::string>) {
      return std::string(input);
    } else if constexpr (std::same_as<T, bool>) {
      return std::ranges::equal(Trimmed(input), std::string_view("true"), {}, [](char c) { return c >= 'A' && c <= 'Z' ? char(c + 32) : c; });
    } else if constexpr (std::same_as<T, float> || std::same_as<T, int>) {
      input = Trimmed(input);
      if (input.size() > 1 && input[0] == '+' && input[1] != '-') input.remove_prefix(1);
      T value{};
      const auto [end, error] = std::from_chars(input.data(), input.data() + input.size(), value);
      const bool whole = error == std::errc() && end == input.data() + input.size();
      return whole && std::isfinite(float(value)) ? value : T{};
    } else {
      return T{};
    }
  }

 private:
  static std::string_view Trimmed(std::string_view text) {
    constexpr std::string_view space = " \t\n\v\f\r";
    const size_t first = text.find_first_not_of(space);
    return first == text.npos ? std::string_view() : text.substr(first, text.find_last_not_of(space) + 1 - first);
  }
};

}  // namespace core
