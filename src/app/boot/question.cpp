#include "app/boot/question.h"

#include "update/confirm_dialog.h"
#include "update/tp_helper.h"

namespace app {

using update::ConfirmDialog;
using update::TPHelper;

Question::Question(const std::string& message, std::string_view okKey, float seconds) {
  const auto& show = ConfirmDialog::Instance().show;
  const ConfirmDialog::Confirmed accept = [isAccepted = _isAccepted] { *isAccepted = true; };
  if (show) show(TPHelper::I18NGetContent("Prompt"), message, TPHelper::I18NGetContent(okKey), accept, seconds);
  else accept();
}

engine::Routine Question::Wait(bool (*isPointless)()) {
  while (!IsAccepted()) {
    if (isPointless && isPointless()) {
      ConfirmDialog::Instance().hide();
      co_return;
    }
    co_await engine::NextFrame{};
  }
}

}  // namespace app
