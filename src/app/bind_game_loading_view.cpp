#include "app/bindings.h"
#include "app/boot/game_loading_view.h"

namespace app {

void BindGameLoadingView(lua::Registry& r) {
  r.cls<GameLoadingView>("Halvent.HalventEngine.UI.GameLoadingView")
      .prop<&GameLoadingView::Instance>("Instance")
      .prop<&GameLoadingView::progress, [](GameLoadingView& self, float value) {
        self.SetProgress(value, GameLoadingTaskType::None);
      }>("progress")
      .prop<&GameLoadingView::viewRootObject>("viewRootObject")
      .prop<&GameLoadingView::viewTransform>("viewTransform")
      .members<&GameLoadingView::Init, &GameLoadingView::Destroy, &GameLoadingView::SetActive,
               &GameLoadingView::SetShowAgeLimit>();
}

}  // namespace app
