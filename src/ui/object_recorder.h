// Stands on the root of a view and gives scripts its important objects by short names and by number, so that they
// needn't search the hierarchy. Content lists them; scripts may change the list.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/scene/component.h"
#include "engine/scene/game_object.h"

namespace ui {

struct NameAndGO {
  static void Fields(auto& f) { engine::List<&NameAndGO::name, &NameAndGO::go, &NameAndGO::index>(f); }
  std::string name;
  engine::Ref<engine::GameObject> go;
  int32_t index = 0;  // its place in the list
};

struct UILanguageItem {
  static void Fields(auto& f) { engine::List<&UILanguageItem::key, &UILanguageItem::value>(f); }
  std::string key, value;
};

class ObjectRecorder : public engine::Component {
 public:
  static constexpr const char* SEPARATOR = "@";
  enum class OP_CODE { SUCCESS, NO_LIST, EXISTED, NOT_EXIST };

  static void Fields(auto& f) {
    engine::List<&ObjectRecorder::objs, &ObjectRecorder::languages, &ObjectRecorder::seprator,
                 &ObjectRecorder::uiParams>(f);
  }

  std::vector<NameAndGO> objs;
  std::vector<UILanguageItem> languages;  // the view's own texts
  std::string seprator = SEPARATOR;       // a name counts from behind the first one on
  std::string uiParams;                   // the scripts' own

  // Authoring tools keep their state here.
  engine::Ref<engine::GameObject> selectGo;
  int32_t selectedOptionIndex = 0;
  std::string searchQuery;
  bool onlyShowNull = false;

  // Under a name of its own: EXISTED where none is left. `silent` leaves out the console's line about that.
  OP_CODE Add(engine::GameObject* obj, bool silent = false);
  OP_CODE Remove(engine::GameObject* obj);
  void Clear();
  // Every scroll view, button, toggle and toggle group below that belongs to no other recorder.
  void AutoInit();
  // After changes of the list by hand.
  void FixAll();

  // Of equal names the last one counts.
  engine::GameObject* GetObjByName(std::string_view name) const;
  engine::GameObject* GetObjByIndex(int32_t index) const;
  std::optional<std::string> GetObjKey(const engine::GameObject* obj) const;
  int32_t GetObjKeyIndex(const engine::GameObject* obj, std::string_view key) const;
  std::optional<std::string> GenObjAutoName(const engine::GameObject& obj) const;
  std::optional<std::string> GetLanguage(std::string_view key) const;
};

}  // namespace ui
