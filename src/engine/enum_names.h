// The names of an enumeration's values as its author wrote them, for content that people write by hand. Values from 0 to 31.
#pragma once

#include <array>
#include <optional>
#include <string_view>
#include <utility>

namespace engine {

namespace enum_names {

// The compiler's own name of this function tells its value: "... V = engine::Axis::Vertical ...", or a number in
// brackets where no value has a name.
template <auto V>
constexpr std::string_view NameOf() {
  std::string_view text = __PRETTY_FUNCTION__;
  text.remove_prefix(text.find("V = ") + 4);
  text = text.substr(0, text.find_first_of(";]"));
  if (text.starts_with('(')) return {};
  return text.substr(text.rfind(':') + 1);
}

template <class E, int... Values>
constexpr std::array<std::string_view, sizeof...(Values)> AllOf(std::integer_sequence<int, Values...>) {
  return {NameOf<E(Values)>()...};
}

}  // namespace enum_names

// Empty where a value has none.
template <class E>
inline constexpr auto EnumNames = enum_names::AllOf<E>(std::make_integer_sequence<int, 32>());

template <class E>
std::optional<E> EnumByName(std::string_view name) {
  for (size_t i = 0; i < EnumNames<E>.size(); ++i)
    if (!name.empty() && EnumNames<E>[i] == name) return E(i);
  return std::nullopt;
}

}  // namespace engine
