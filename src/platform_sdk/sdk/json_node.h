// JSON as the phone's SDK speaks it. A number stays the text that it was, so that long ids keep their digits.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace platform_sdk {

struct JsonNode {
  enum class Kind { Null, Flag, Number, Text, List, Object };

  Kind kind = Kind::Null;
  std::string text;  // of texts, and of flags and numbers as JSON writes them
  std::vector<JsonNode> items;
  std::string key;  // inside an object

  // Throws std::runtime_error for malformed JSON and for more than 500 lists and objects inside each other.
  static JsonNode Parse(std::string_view json);
  // An empty list for anything else.
  static JsonNode ParseList(std::string_view json);
  static JsonNode OfText(std::string_view value) { return {Kind::Text, std::string(value)}; }

  // Compact. Without nulls, what is null is left out.
  std::string ToJson(bool withNull = false) const;
  // A text itself, of anything else its JSON.
  std::string ToText() const { return kind == Kind::Text || IsPlain() ? text : ToJson(); }
  // Of numbers and of texts that hold one; else 0.
  double ToNumber() const;
  // 1 and "true" in any letter case.
  bool ToFlag() const;

 private:
  bool IsPlain() const { return kind == Kind::Flag || kind == Kind::Number; }
};

}  // namespace platform_sdk
