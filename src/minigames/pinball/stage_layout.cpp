#include "minigames/pinball/stage_layout.h"

#include "engine/scene/fields.h"

namespace minigames {

namespace {

template <class T>
std::optional<T> Read(const std::string& json) {
  struct NoReferences final : engine::RefCodec {
    engine::Object* Read(const engine::Json&) override { return nullptr; }
    engine::Json Write(engine::Object*, engine::JsonAllocator&) override { return {}; }
  } refs;
  engine::JsonDocument document;
  document.Parse<rapidjson::kParseIterativeFlag>(json.data(), json.size());
  if (document.HasParseError() || !document.IsObject()) return std::nullopt;
  T read;
  engine::fields::Load(read, document, refs);
  return read;
}

}  // namespace

std::optional<StageLayout> ReadStageLayout(const std::string& json) { return Read<StageLayout>(json); }
std::optional<BallLoadoutData> ReadBallLoadout(const std::string& json) { return Read<BallLoadoutData>(json); }

}  // namespace minigames
