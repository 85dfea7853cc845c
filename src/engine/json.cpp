#include "engine/json.h"

#include <rapidjson/stringbuffer.h>
#include <rapidjson/writer.h>

namespace engine {

const Json& JsonMember(const Json& object, const char* name) {
  static const Json none;
  if (!object.IsObject()) return none;
  const auto found = object.FindMember(name);
  return found == object.MemberEnd() ? none : found->value;
}

std::string JsonText(const Json& json) {
  using Buffer = rapidjson::StringBuffer;
  Buffer text;
  rapidjson::Writer<Buffer, rapidjson::UTF8<>, rapidjson::UTF8<>, rapidjson::CrtAllocator,
                    rapidjson::kWriteNanAndInfFlag>
      writer(text);
  json.Accept(writer);
  return {text.GetString(), text.GetSize()};
}

}  // namespace engine
