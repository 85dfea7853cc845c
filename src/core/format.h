// Composite formatting: "{0}", "{1,8}", "{2:F1}", "{{". The logger, the boot texts and the time texts use it.
//
// A `FormatValue` only looks at what it is made from and converts nothing until it is written out, so passing one is
// cheap; it must not outlive the full expression (or the variables) that it came from.
#pragma once

#include <array>
#include <concepts>
#include <cstdint>
#include <exception>
#include <filesystem>
#include <optional>
#include <span>
#include <stdexcept>
#include <string>
#include <string_view>
#include <type_traits>
#include <typeinfo>
#include <variant>

namespace core {

// A calendar value without a zone: microseconds since 1970-01-01 00:00:00.
struct DateTime {
  int64_t microseconds = 0;
  friend auto operator<=>(const DateTime&, const DateTime&) = default;
};

struct FormatError : std::runtime_error {
  using runtime_error::runtime_error;
};

template <class T>
concept HasToStringMember = requires(const T& value) { { value.ToString() } -> std::convertible_to<std::string_view>; };
template <class T>
concept HasToStringFunction = requires(const T& value) {
  { ToString(value) } -> std::convertible_to<std::string_view>;
};

// What a type without text conversion of its own needs to be formatted: a member `ToString()`, or a function
// `ToString(value)` beside the type.
template <class T>
concept HasTextForm = HasToStringMember<T> || HasToStringFunction<T> || std::derived_from<T, std::exception> ||
                      std::same_as<T, std::filesystem::path>;

// Outside the class below, whose own `ToString` would hide the others.
template <HasTextForm T>
void AppendText(const void* value, std::string& out) {
  if constexpr (HasToStringMember<T>) out += static_cast<const T*>(value)->ToString();
  else out += ToString(*static_cast<const T*>(value));
}

class FormatValue {
 public:
  // None: an empty text.
  FormatValue() = default;
  FormatValue(std::nullptr_t) {}

  template <class T> requires std::is_arithmetic_v<T>
  FormatValue(const T& value) {
    if constexpr (std::same_as<T, bool> || std::same_as<T, char> || std::same_as<T, float>) _value = value;
    else if constexpr (std::floating_point<T>) _value = double(value);
    else if constexpr (std::unsigned_integral<T>) _value = uint64_t(value);
    else if constexpr (sizeof(T) <= 4) _value = int32_t(value);
    else _value = int64_t(value);
  }
  FormatValue(const char* text) { if (text) _value = std::string_view(text); }
  FormatValue(std::string_view text) : _value(text) {}
  FormatValue(const std::string& text) : _value(std::string_view(text)) {}
  FormatValue(DateTime value) : _value(value) {}

  template <class T> requires HasTextForm<T>
  FormatValue(const T& value) {
    if constexpr (HasToStringMember<T> || HasToStringFunction<T>)
      _value = Other{&value, &AppendText<T>};
    else if constexpr (std::derived_from<T, std::exception>)
      _value = Other{static_cast<const std::exception*>(&value), &AppendException};
    else
      _value = std::string_view(value.native());
  }
  template <class T> requires(std::is_enum_v<T> && !HasTextForm<T>)
  FormatValue(T value) : FormatValue(std::underlying_type_t<T>(value)) {}
  template <class T> requires std::constructible_from<FormatValue, const T&>
  FormatValue(const std::optional<T>& value) : FormatValue(value ? FormatValue(*value) : FormatValue()) {}

  bool IsNone() const { return std::holds_alternative<std::monostate>(_value); }
  // `format` is what stands behind the colon; texts and flags ignore it. Throws `FormatError`.
  void AppendTo(std::string& out, std::string_view format = {}) const;
  std::string ToString() const;

 private:
  struct Other {
    const void* object;
    void (*append)(const void*, std::string&);
  };
  static void AppendException(const void* exception, std::string& out);

  std::variant<std::monostate, bool, char, int32_t, int64_t, uint64_t, float, double, std::string_view, DateTime, Other>
      _value;
};

using FormatValues = std::span<const FormatValue>;

// The arguments of one call as values; a list of values passes through.
template <class... A> requires(std::constructible_from<FormatValue, const A&> && ...)
std::array<FormatValue, sizeof...(A)> ToFormatValues(const A&... values) {
  return {FormatValue(values)...};
}
inline FormatValues ToFormatValues(FormatValues values) { return values; }

// Throw `FormatError` for a malformed brace, a missing value or an unknown number format.
std::string FormatList(std::string_view format, FormatValues values);
template <class... A>
std::string Format(std::string_view format, const A&... values) {
  return FormatList(format, ToFormatValues(values...));
}

// Pattern letters y M d H h m s f, repeated for their width; 'quoted' text and all else stand for themselves.
std::string FormatDate(DateTime value, std::string_view pattern);

// The readable name of a C++ type or symbol, as it came in when it can't be read.
std::string Demangle(const char* name);

}  // namespace core
