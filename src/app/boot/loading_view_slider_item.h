// One skin of the loading screen's progress bar: the pictures of that name, and the texts that it shows.
#pragma once

#include <string>

#include "engine/ui/text.h"

namespace app {

class LoadingViewSliderItem {
 public:
  LoadingViewSliderItem() = default;
  LoadingViewSliderItem(const engine::GameObject* slider, std::string name);

  // Whole numbers; halves go to the even one.
  static std::string Percent(float share);

  void SetActive(bool active) const;
  // Some skins have a text of their own for what is done; all others write it beside the percentage.
  bool HasDescText() const { return bool(progDescText); }
  void SetProcess(const std::string& content, const std::string& fullContent, float process) const;
  void DirectSetProcessInfo(const std::string& content) const;

  std::string key;
  engine::Ref<engine::GameObject> bgGo, fillGo;
  engine::Ref<engine::Text> progInfoText, progDescText;
};

}  // namespace app
