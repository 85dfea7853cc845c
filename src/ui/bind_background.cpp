#include "ui/bindings.h"
#include "ui/boot/uni_bg.h"

namespace ui {

void BindBackground(lua::Registry& r) {
  r.cls<UniBG>("Halvent.HalventEngine.UI.UniBG")
      .prop<&UniBG::Instance>("Instance")
      .members<&UniBG::Init, &UniBG::Reload, &UniBG::AddBG, &UniBG::RemoveBG, &UniBG::ClearBGPath, &UniBG::Destroy>();
}

}  // namespace ui
