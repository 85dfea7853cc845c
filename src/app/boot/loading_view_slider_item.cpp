#include "app/boot/loading_view_slider_item.h"

#include <cmath>
#include <utility>

#include "core/format.h"
#include "ui/find_child.h"

namespace app {

LoadingViewSliderItem::LoadingViewSliderItem(const engine::GameObject* slider, std::string name) {
  if (!slider || name.empty()) return;
  key = std::move(name);
  bgGo = ui::FindChild(slider, "BgList/" + key);
  fillGo = ui::FindChild(slider, "Fill/" + key);
  progInfoText = ui::GetChildComponent<engine::Text>(slider, "Text");
  progDescText = ui::GetChildComponent<engine::Text>(slider, "BgList/" + key + "/TaskProgDesc");
}

std::string LoadingViewSliderItem::Percent(float share) { return core::Format("{0:F0}%", std::nearbyint(share * 100)); }

void LoadingViewSliderItem::SetActive(bool active) const {
  for (const auto& part : {bgGo, fillGo})
    if (part) part->SetActive(active);
}

void LoadingViewSliderItem::SetProcess(const std::string& content, const std::string& fullContent,
                                       float process) const {
  if (!HasDescText()) return DirectSetProcessInfo(fullContent);
  progDescText->SetText(content);
  if (progInfoText) progInfoText->SetText(Percent(process));
}

void LoadingViewSliderItem::DirectSetProcessInfo(const std::string& content) const {
  if (progInfoText) progInfoText->SetText(content);
  if (progDescText) progDescText->SetText("");
}

}  // namespace app
