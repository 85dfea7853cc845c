// The base of everything that loads textures for the shared background picture, in the boot phase and in the game. Only
// the latest request counts: what an earlier one brings is destroyed.
#pragma once

#include <memory>
#include <string>

#include "engine/callback.h"
#include "engine/graphics/texture.h"

namespace resources {

class UniBGLoader {
 public:
  // A loaded background. Whoever gets it destroys it, once.
  class LoadItem {
   public:
    virtual ~LoadItem() = default;
    virtual engine::Texture* tex() { return nullptr; }
    virtual void Destroy() {}
  };
  using LoadFinished = engine::Callback<void(const std::shared_ptr<LoadItem>& item)>;

  // Stands between a request and its caller, who may have lost interest.
  class CallbackController {
   public:
    explicit CallbackController(LoadFinished onLoaded) : oriOnLoaded(std::move(onLoaded)) {}
    void OnLoaded(const std::shared_ptr<LoadItem>& item) const {
      if (oriOnLoaded) oriOnLoaded(item);
      else item->Destroy();
    }
    LoadFinished oriOnLoaded;
  };

  virtual ~UniBGLoader() = default;

  // Loaders override this, and begin their load after it.
  virtual void Load(const std::string& /*resPath*/, LoadFinished onLoaded) {
    CancelLoad();
    _lastedCBController = std::make_shared<CallbackController>(std::move(onLoaded));
  }
  virtual void CancelLoad() {
    if (_lastedCBController) _lastedCBController->oriOnLoaded = {};
    _lastedCBController = nullptr;
  }

 protected:
  std::shared_ptr<CallbackController> _lastedCBController;
};

}  // namespace resources
