#include "minigames/pinball/stage_layout.h"

#include <algorithm>

#include "engine/scene/fields.h"

namespace minigames {

namespace {

// Scripts reckon with fractions: of what should be a whole number, the whole part counts.
template <class T>
void CutFractions(engine::Json& json) {
  if constexpr (engine::fields::IsVector<T>::value) {
    if (!json.IsArray()) return;
    for (engine::Json& item : json.GetArray()) CutFractions<typename T::value_type>(item);
  } else if constexpr (engine::fields::Listed<T>) {
    if (!json.IsObject()) return;
    auto visit = [&]<class Member>(const char* name, Member T::*) {
      if (const auto found = json.FindMember(name); found != json.MemberEnd()) CutFractions<Member>(found->value);
    };
    T::Fields(visit);
  } else if constexpr (std::is_same_v<T, int32_t>) {
    if (json.IsNumber()) json.SetInt(int32_t(std::clamp<double>(json.GetDouble(), INT32_MIN, INT32_MAX)));
  }
}

template <class T>
std::optional<T> Read(const std::string& json) {
  struct NoReferences final : engine::RefCodec {
    engine::Object* Read(const engine::Json&) override { return nullptr; }
    engine::Json Write(engine::Object*, engine::JsonAllocator&) override { return {}; }
  } refs;
  engine::JsonDocument document;
  document.Parse<rapidjson::kParseIterativeFlag>(json.data(), json.size());
  if (document.HasParseError() || !document.IsObject()) return std::nullopt;
  CutFractions<T>(document);
  T read;
  engine::fields::Load(read, document, refs);
  return read;
}

}  // namespace

std::optional<StageLayout> ReadStageLayout(const std::string& json) { return Read<StageLayout>(json); }
std::optional<BallLoadoutData> ReadBallLoadout(const std::string& json) { return Read<BallLoadoutData>(json); }

}  // namespace minigames
