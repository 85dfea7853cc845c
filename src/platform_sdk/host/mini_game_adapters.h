// What the scripts ask of a mini-game platform that the game may run inside. On a phone there is none, so that the
// members, all listed in `bind_mini_game.cpp`, do nothing and give neutral answers; only the few below have something
// to do.
#pragma once

#include <cstdint>
#include <string_view>

#include "engine/callback.h"
#include "engine/scene/code_names.h"
#include "engine/scene/component.h"

namespace platform_sdk {

// One for each platform.
struct WXToLuaHelper {
  // "2.19.3" -> 2019003. Throws std::invalid_argument.
  static int32_t WXSDKVersionTruntoNumber(std::string_view version);
};
struct KSToLuaHelper {};
struct VELQMiniToLuaHelper {};
struct BGToLuaHelper {
  static void CheckCanComeFromSideBar(const engine::Callback<void(bool)>& answer) { answer(false); }
};
struct WXHotToLuaHelper {};
struct KSHotToLuaHelper {};

// Text input through the platform's own keyboard.
class MiniGameInputCom : public engine::Component {
 public:
  static void Fields(auto& f) { engine::List<&MiniGameInputCom::input>(f); }
  engine::Ref<engine::Component> input;
  engine::Callback<void()> pointerClick, pointerExit, onConfirm, onComplete;

  void OnPointerClick() {}
  void OnPointerExit() {}
  void ShowKeyboard() {}
  void HideKeyboard() {}
};
struct MiniGameUIController {};

// Tells whoever asked that the platform shows or hides the game, or takes its sound.
class VELQMiniAPIHelper : public engine::Component {
 public:
  using Handler = engine::Callback<void()>;
  static void AddOnShowAndOnHide(const Handler& onShow, const Handler& onHide);
  static void DelOnShowAndOnHide(const Handler& onShow, const Handler& onHide);
  static void AddOnAudioInterruptedHandler(const Handler& onBegin, const Handler& onEnd);
  static void RemoveOnAudioInterruptedHandler(const Handler& onBegin, const Handler& onEnd);
  static void OnShowAction();
  static void OnHideAction();
  static void OnAudioInterruptedBegin();
  static void OnAudioInterruptedEnd();

 private:
  struct Handlers {
    engine::CallbackList<void()> onShow, onHide, onAudioBegin, onAudioEnd;
  };
  static Handlers& All();
};

}  // namespace platform_sdk
