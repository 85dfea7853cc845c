// Loads background textures through the game's resource manager; the application installs it once the critical
// resources are there.
#pragma once

#include "resources/pictures/uni_bg_loader.h"
#include "resources/resources_manager.h"

namespace resources {

class RSMUniBGLoader : public UniBGLoader {
 public:
  class RSMLoadItem : public LoadItem {
   public:
    explicit RSMLoadItem(std::string path) : _resPath(std::move(path)) {}
    engine::Texture* tex() override { return _tex.Get(); }
    void Destroy() override;

   private:
    friend class RSMUniBGLoader;
    std::string _resPath;
    int32_t _loadID = 0;  // while the request is pending
    engine::Ref<engine::Texture> _tex;
    bool _holdsReference = false;  // also for what turned out to be no texture
  };

  ~RSMUniBGLoader() override;

  void Load(const std::string& resPath, LoadFinished onLoaded) override;
  void CancelLoad() override;

 private:
  void OnRSMLoadFinished(engine::Object* asset, const std::shared_ptr<RSMLoadItem>& item);

  std::shared_ptr<RSMLoadItem> _lastedLoadItem;  // until it arrives
};

}  // namespace resources
