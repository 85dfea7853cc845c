#include "ui/boot/sl_uni_bg_loader.h"

#include "core/coroutine_helper.h"
#include "core/game_logger.h"
#include "engine/graphics/sprite.h"
#include "engine/scene/game_object.h"
#include "update/transfers/simple_loader.h"

namespace ui {

void SLUniBGLoader::SLLoadItem::Destroy() { engine::GameObject::DestroyNow(_tex.Get()); }

void SLUniBGLoader::Load(const std::string& resPath, LoadFinished onLoaded) {
  UniBGLoader::Load(resPath, std::move(onLoaded));
  using update::SimpleLoader;
  const SimpleLoader::OnLoadFinished deliver = [controller = _lastedCBController](const update::Loaded& loaded) {
    if (!loaded) return;
    auto* texture = dynamic_cast<engine::Texture*>(loaded.object);
    if (const auto* sprite = dynamic_cast<engine::Sprite*>(loaded.object)) texture = sprite->texture.Get();
    if (texture) controller->OnLoaded(std::make_shared<SLLoadItem>(texture));
    else core::GameLogger::Error("SLUniBGLoader load res not a texture/sprite(set texture) ({0})", loaded);
  };
  core::BaseCoroutineHelper::Instance().StartCoroutine(SimpleLoader::Load(resPath, deliver, {}, true));
}

}  // namespace ui
