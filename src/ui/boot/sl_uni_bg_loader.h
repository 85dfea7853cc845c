// Loads background textures while the boot runs, without the resource manager: from the persistent store, else from the
// application package.
#pragma once

#include "resources/pictures/uni_bg_loader.h"

namespace ui {

class SLUniBGLoader : public resources::UniBGLoader {
 public:
  class SLLoadItem : public LoadItem {
   public:
    explicit SLLoadItem(engine::Ref<engine::Texture> texture) : _tex(std::move(texture)) {}
    engine::Texture* tex() override { return _tex.Get(); }
    void Destroy() override;

   private:
    engine::Ref<engine::Texture> _tex;
  };

  // A bundle whose main asset is a texture or a sprite. When there is none, the callback isn't called.
  void Load(const std::string& resPath, LoadFinished onLoaded) override;
};

}  // namespace ui
