#include "app/boot/ui_res_load_mgr.h"

#include <utility>

#include "app/boot/game_loading_view.h"
#include "core/coroutine_helper.h"
#include "core/game_logger.h"
#include "engine/player.h"
#include "ui/boot/uni_bg.h"
#include "update/transfers/simple_loader.h"

namespace app {

using core::CoroutineHelper;
using core::GameLogger;
using engine::GameObject;
using update::Loaded;
using update::SimpleLoader;

engine::RoutineHandle UIResLoadMgr::PrepareFont(std::string fontPath) {
  const SimpleLoader::OnLoadFinished take = [](const Loaded& loaded) {
    auto* bundle = dynamic_cast<engine::AssetBundle*>(loaded.object);
    if (!bundle) return GameLogger::Error("Font load error, all text will not display");
    Instance()._fontAB = bundle;
    Instance()._font = bundle->Load<engine::Font>("FZCY_Sim");
  };
  return CoroutineHelper::Instance().StartCoroutine(
      SimpleLoader::LoadUWRData(std::move(fontPath), SimpleLoader::Bundle, take, {}, true));
}

engine::Routine UIResLoadMgr::IEPrepareFont(std::string fontPath) {
  const auto loading = PrepareFont(std::move(fontPath));
  co_await loading;
}

engine::RoutineHandle UIResLoadMgr::PrepareLoadView(std::string loadViewPath, engine::Callback<void()> onSucceed) {
  const SimpleLoader::OnLoadFinished take = [onSucceed = std::move(onSucceed)](const Loaded& loaded) {
    Instance().OnLoadViewLoaded(dynamic_cast<const GameObject*>(loaded.object), onSucceed);
  };
  return CoroutineHelper::Instance().StartCoroutine(SimpleLoader::Load(std::move(loadViewPath), take, {}, true));
}

engine::Routine UIResLoadMgr::IEPrepareLoadView(std::string loadViewPath, engine::Callback<void()> onSucceed) {
  const auto loading = PrepareLoadView(std::move(loadViewPath), std::move(onSucceed));
  co_await loading;
}

void UIResLoadMgr::OnLoadViewLoaded(const GameObject* viewTemplate, const engine::Callback<void()>& onSucceed) {
  GameObject* background = nullptr;
  if (viewTemplate) {
    GameObject::Destroy(_loadViewGO.Get());
    GameObject* canvas = engine::Player::Current().Find("UIRoot/Canvas/Canvas_top");
    GameObject& view = GameObject::Instantiate(*viewTemplate, canvas ? &canvas->GetTransform() : nullptr);
    view.SetName(viewTemplate->Name());
    _loadViewGO = &view;
    background = &ui::UniBG::Instance().AddBG(view.GetTransform());
    try {
      onSucceed();
    } catch (const std::exception& failure) {
      GameLogger::Error("UIResLoadMgr PrepareLoadView onLoadViewLoaded Error ({0})", failure.what());
    }
  }
  GameLoadingView::Instance().SetViewGO(_loadViewGO.Get(), background);
}

void UIResLoadMgr::ReleaseAllRes() {
  GameObject::DestroyNow(_loadViewGO.Get());
  GameObject::DestroyNow(_font.Get());
  if (_fontAB) _fontAB->Unload(true);
}

}  // namespace app
