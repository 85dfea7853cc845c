// Loads the two things that the boot shows its own screens with, the font and the loading view, and lets go of them.
#pragma once

#include <string>

#include "engine/callback.h"
#include "engine/content/asset_bundle.h"
#include "engine/parts.h"
#include "engine/scene/game_object.h"
#include "engine/scene/routine.h"
#include "engine/ui/font.h"

namespace app {

class UIResLoadMgr {
 public:
  static UIResLoadMgr& Instance() { return engine::Part<UIResLoadMgr>(); }

  // Null until it is loaded.
  engine::Font* font() const { return _font.Get(); }

  engine::RoutineHandle PrepareFont(std::string fontPath);
  engine::Routine IEPrepareFont(std::string fontPath);

  // Puts the view on the topmost canvas, with the shared background; after `onSucceed`, `GameLoadingView` gets it.
  engine::RoutineHandle PrepareLoadView(std::string loadViewPath, engine::Callback<void()> onSucceed = {});
  engine::Routine IEPrepareLoadView(std::string loadViewPath, engine::Callback<void()> onSucceed = {});

  void ReleaseAllRes();

 private:
  void OnLoadViewLoaded(const engine::GameObject* viewTemplate, const engine::Callback<void()>& onSucceed);

  engine::Ref<engine::AssetBundle> _fontAB;
  engine::Ref<engine::Font> _font;
  engine::Ref<engine::GameObject> _loadViewGO;
};

}  // namespace app
