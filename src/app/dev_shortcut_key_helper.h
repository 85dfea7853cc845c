// Tells the scripts of keys, for developer shortcuts: the events "DevKeyDown" and "DevKeyUp" with the key's short name.
#pragma once

#include "engine/scene/component.h"

namespace app {

class DevShortcutKeyHelper : public engine::Component {
 public:
  void OnFrame() override {
    OnKeyDown();
    CheckKeyUp();
  }
  void OnKeyDown();
  void CheckKeyUp();
};

}  // namespace app
