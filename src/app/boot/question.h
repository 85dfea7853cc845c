// One question of the boot's confirm dialog, for routines that wait for its answer.
//
//   Question question(TPHelper::I18NGetContent("DownloadFailedInfo"), "Retry", 5);
//   auto wait = question.Wait();
//   co_await std::move(wait);
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "engine/scene/routine.h"

namespace app {

class Question {
 public:
  // Confirms itself after `seconds`; 0 = never. Without a dialog it is confirmed at once.
  Question(const std::string& message, std::string_view okKey, float seconds = 0);
  // The answer may come when nobody waits for it any more.
  bool IsAccepted() const { return *_isAccepted; }
  // Waits for the answer, or takes the question back as soon as it `isPointless`.
  engine::Routine Wait(bool (*isPointless)() = nullptr);

 private:
  const std::shared_ptr<bool> _isAccepted = std::make_shared<bool>(false);
};

}  // namespace app
