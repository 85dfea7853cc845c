// The dialog with one button that asks the player during the boot, before any script runs. Requests wait for each other
// and are shown one at a time. One with a time confirms itself when that has passed.
//
// While the dialog exists, `update::ConfirmDialog` leads to it. Without a view it stands in an empty state, in which
// every request is confirmed at once.
#pragma once

#include <memory>
#include <queue>
#include <string>

#include "engine/callback.h"
#include "engine/scene/component.h"
#include "engine/ui/selectable.h"
#include "engine/ui/text.h"

namespace ui {

class UConfirmView : public engine::Component {
 public:
  using Confirmed = engine::Callback<void()>;
  struct UConfirmData {
    std::string title, msg, okLabel;
    float okTime;
    Confirmed okCb;
  };

  // The view holds "ConfirmPanel" with "Title", "Msg" and "Btns/OkBtn/Text". A second call leaves the first one alone.
  static UConfirmView& Init(engine::GameObject* viewGO);
  // Null before `Init`, after `Destroy`, and when somebody has destroyed the view.
  static UConfirmView* Instance();

  // `okTime` in seconds of game time; 0 = it waits for the player.
  void ShowConfirmView(std::string title, std::string msg, std::string okLabel, Confirmed okCb = {}, float okTime = 0);
  // Withdraws what is on the screen, without confirming it, and shows the next one.
  void HideConfirmView();
  // What is on the screen; null when nothing is.
  std::shared_ptr<const UConfirmData> confirmData() const { return _confirmData; }
  // As the button does.
  void InvokeEvent();

  engine::GameObject* GetViewGO() const { return _viewGO.Get(); }
  // While set, the view survives scene loads, below a holder. Who clears it has given the view another parent before.
  void SetDontDestroyState(bool isDontDestroy);
  // Null leaves the texts their own.
  void UpdateFont(engine::Font* font);
  // Ends the view too. The dialog can't be used afterwards.
  void Destroy();

  void OnFrame() override;

 private:
  void Initialise(bool isEmptyViewGO);
  void ShowNext();
  void Hide();
  void SetOkBtnActived(bool actived);
  void ShowSecondsLeft(float seconds);

  engine::Ref<engine::GameObject> _viewGO, _tempParentGo;
  bool _isEmptyViewGO = false;
  engine::Ref<engine::Text> _confirmTitle, _confirmMsg, _confirmBtnOkText;
  engine::Ref<engine::Button> _confirmBtnOk;
  std::queue<std::shared_ptr<const UConfirmData>> _confirmQueue;
  std::shared_ptr<const UConfirmData> _confirmData;
  double _checkTime = 0;  // when the seconds were shown last
  double _startTime = 0;
};

}  // namespace ui
