// How this folder asks the user: questions and news of the start-up and of the update go through the one confirm dialog
// of the application, which stands further up and is set here.
#pragma once

#include <string>

#include "engine/callback.h"
#include "engine/parts.h"

namespace update {

struct ConfirmDialog {
  using Confirmed = engine::Callback<void()>;

  // Queued behind what is shown. After `seconds` it confirms itself; 0 = never.
  engine::Callback<void(const std::string& title, const std::string& message, const std::string& okLabel,
                        Confirmed onOk, float seconds)>
      show;
  engine::Callback<void()> hide;  // the one on the screen

  static ConfirmDialog& Instance() { return engine::Part<ConfirmDialog>(); }
};

}  // namespace update
