// JSON that people write, with comments and trailing commas, and whose mistakes are told with their line: prefabs and
// assets, and the configurations that a release is checked for.
#pragma once

#include <map>
#include <string>

#include "engine/json.h"

namespace engine {

class WrittenJson {
 public:
  static constexpr unsigned Syntax =
      rapidjson::kParseCommentsFlag | rapidjson::kParseTrailingCommasFlag | rapidjson::kParseIterativeFlag;

  // Throws like `Fail`.
  explicit WrittenJson(const std::string& text);
  // Throws std::invalid_argument with the value's line in front: "12: there is no such layer".
  [[noreturn]] void Fail(const Json& value, const std::string& why) const;

  JsonDocument document;

 private:
  void ReadLines(const std::string& text);

  std::map<const Json*, int> _lines;
};

}  // namespace engine
