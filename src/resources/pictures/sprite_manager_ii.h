// Hands out sprites by atlas path ("Global/Common") and name, to scripts and native code. Each atlas is a bundle,
// loaded when its first sprite is asked for and freed when none has been in use for 10 seconds.
//
//   auto handle = SpriteManagerII::Instance().LoadSprite("Global/Common", "ok", [](engine::Sprite* sprite) { ... });
//   ...
//   SpriteManagerII::Instance().CancelLoadSprite("Global/Common", "ok", handle);
//
// A served callback holds one reference on the sprite's name, also when it got null, until it is cancelled. Callbacks
// may ask, cancel and clear as they like. Atlases that `ResourcesManager::ClearAll` has closed load again when asked
// for.
#pragma once

#include <deque>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "engine/graphics/sprite.h"
#include "resources/object_pool.h"
#include "resources/resources_manager.h"

namespace resources {

using SpriteCallback = engine::Callback<void(engine::Sprite* sprite)>;

class SpriteManagerII : public std::enable_shared_from_this<SpriteManagerII> {
 public:
  static constexpr int32_t ATLAS_EXPIRE_TIME = 10;  // seconds
  // Atlases at once in each stage: bundles, then sprites.
  int32_t MAX_LOAD_NUM_SAME_TIME = 8;

  static SpriteManagerII& Instance();
  // Further ones are independent, but for the pools.
  SpriteManagerII() = default;
  ~SpriteManagerII();
  SpriteManagerII(const SpriteManagerII&) = delete;
  SpriteManagerII& operator=(const SpriteManagerII&) = delete;

  static void SetMaxLoadNum(int32_t num) { Instance().MAX_LOAD_NUM_SAME_TIME = num; }

  // Calls back inside the call when the sprite is there already. Gives the callback back, the handle for cancelling.
  SpriteCallback LoadSprite(const std::string& spPath, const std::string& spName, SpriteCallback cb,
                            LoadPriority loadPriority = LoadPriority::High);
  void CancelLoadSprite(const std::string& spPath, const std::string& spName, const SpriteCallback& cb);
  // Only what is there already, and without a reference.
  engine::Sprite* GetSprite(const std::string& spPath, const std::string& spName) const;

  // Once a frame.
  void Update();

  // Frees atlases that nobody uses, after their time or right now. Those that load are left alone.
  void ClearFreeAtlas(bool rightNow = false);
  // Drops atlases in any state; who waits for a sprite is never called.
  void ClearCache(const std::string& spPath);
  void Clear();

  void SetAtlasBasePath(std::string basePath);

 private:
  struct ActionList : PlainRecord {
    std::vector<SpriteCallback> callbacks;
    std::string ToString() const override { return "ActionList"; }
  };
  struct Served {
    std::string spName;
    SpriteCallback cb;
  };
  struct AtlasInfo : PlainRecord {
    std::string spPath;
    float expireTime = -1;  // when the last reference went
    std::string abPath;     // empty until the bundle load starts
    int32_t loaderID = -1;  // of the bundle load; -1 = not started
    engine::Ref<engine::AssetBundle> ab;
    bool isABLoaded = false;  // answered, that is
    std::unordered_map<std::string, std::shared_ptr<engine::AssetRequest>> dicABRequest;
    LoadPriority loadPriority = LoadPriority::Highest;
    std::unordered_map<std::string, engine::Ref<engine::Sprite>> dicSprite;
    std::unordered_map<std::string, int32_t> dicSpriteRef;  // above 0 only
    std::vector<std::string> waitingLoadSpNames, loadingSpNames;
    std::unordered_map<std::string, std::shared_ptr<ActionList>> dicLoadCB;
    std::vector<Served> listCBDone;  // each holds a reference
    std::string script;              // where the bundle was asked for

    std::string ToString() const override { return "AtlasInfo " + spPath; }
    void AddRef(const std::string& spName) { ++dicSpriteRef[spName]; }
    void ReleaseRef(const std::string& spName);
    // False when the callback holds none.
    bool ReleaseServed(const std::string& spName, const SpriteCallback& cb);
  };
  using AtlasInfoPtr = std::shared_ptr<AtlasInfo>;
  // A callback on its way: served, but not called yet.
  struct Delivery {
    std::string spPath, spName;
    SpriteCallback cb;
    engine::Ref<engine::Sprite> sprite;
  };

  AtlasInfoPtr Find(const std::string& spPath) const;
  void StartLoadAB(const AtlasInfoPtr& info);
  void OnABLoaded(const AtlasInfoPtr& info, const std::string& abPath, engine::Object* asset);
  void StartLoadSprites(AtlasInfo& info);
  void CollectSprites(AtlasInfo& info);

  // Called by `Deliver`, once no list is being walked any more.
  void Serve(AtlasInfo& info, const std::string& spName, engine::Sprite* sprite);
  void Deliver();

  void Remove(const AtlasInfoPtr& info);
  void Reset(AtlasInfo& info);

  std::vector<AtlasInfoPtr> _listAtlas;  // in order of creation
  std::unordered_map<std::string, AtlasInfoPtr> _dicAtlas;
  std::vector<AtlasInfoPtr> _waitingLoadABs, _loadingABs, _waitingLoadAtlas, _loadingAtlas;
  std::string _atlasBasePath = "UI/Atlas/Asset";
  float _lastCheckTimeStamp = 0;
  std::deque<Delivery> _deliveries;
  bool _isDelivering = false;
};

}  // namespace resources
