#include "core/script/script_paths.h"
#include "ui/bindings.h"
#include "ui/boot/uni_bg.h"

namespace ui {

void BindBackground(lua::Registry& r) {
  r.cls<UniBG>(core::paths::UniBG)
      .prop<&UniBG::Instance>("Instance")
      .fn<&UniBG::Init>("Init")
      .fn<&UniBG::Reload>("Reload")
      .fn<&UniBG::AddBG>("AddBG")
      .fn<&UniBG::RemoveBG>("RemoveBG")
      .fn<&UniBG::ClearBGPath>("ClearBGPath")
      .fn<&UniBG::Destroy>("Destroy");
}

}  // namespace ui
