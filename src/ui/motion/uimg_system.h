// Steps played by name on one element, whose place can be brought back afterwards.
#pragma once

#include <map>
#include <optional>
#include <string>

#include "engine/scene/game_object.h"
#include "ui/motion/uimg_config.h"

namespace ui {

struct UIMGElementData {
  engine::Vector3 position, scale;
  engine::Quaternion rotation;
};

// Remembers how elements stood below their parents, by the instance ids of their transforms. One for a scene.
class UIMGSystem : public engine::Component {
 public:
  void AddElementData(const targetTran& target);
  static UIMGElementData ExChgElementData(const engine::Transform& transform);
  void RemoveElementData(int insID) { _elementDataDict.erase(insID); }
  std::optional<UIMGElementData> GetElementData(int insID) const;

 private:
  std::map<int, UIMGElementData> _elementDataDict;
};

class UIMGTLConfigPlayer : public engine::Component {
 public:
  static void Fields(auto& f) { engine::List<&UIMGTLConfigPlayer::targets>(f); }

  Targets targets{{"targetObj", {}}};  // the first one is recorded and reset

  void Play(const std::string& configPath);
  void RecordStatus();
  // Moves end, the first target goes back to where it was recorded.
  void ResetStatus();

  // Asked once for each path. Screens know no steps by path as yet: who does, derives from this.
  virtual UIMGConfig* LoadConfig(const std::string& /*path*/) { return nullptr; }

  void OnCreate() override;

 private:
  std::map<std::string, engine::Ref<UIMGConfig>> _configDict;
  engine::Ref<UIMGSystem> _mgSystem;
};

}  // namespace ui
