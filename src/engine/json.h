// The one JSON library under the system's own names, and what all stored fields need of it.
#pragma once

#include <rapidjson/document.h>
#include <string>

namespace engine {

using Json = rapidjson::Value;
using JsonDocument = rapidjson::Document;
using JsonAllocator = JsonDocument::AllocatorType;

// Null when the value is no object or has no such member.
const Json& JsonMember(const Json& object, const char* name);

// JSON knows no infinity, but a file that can't be written or read for one would be worse: such numbers are written as
// words, which readers must allow (kParseNanAndInfFlag).
std::string JsonText(const Json& json);

}  // namespace engine
