// Keeps only those tiles of a large scene alive that lie around the camera. The scripts name the scene's root and its
// data, and which groups of tiles to show; the component `GridCam` on the scene camera does the rest.
//
//   local scene = GridSceneCtrl.Instance
//   scene:SetSceneRoot(root)             -- the grid lies on its ground plane
//   scene:SetGridMapDataAsset(asset)
//   scene:UpdateFilterSetting("")        -- all groups; without a filter nothing shows
//
// What is wrong goes to the console.
#pragma once

#include <memory>
#include <set>
#include <string>
#include <vector>

#include "engine/graphics/matrix.h"
#include "terrain/scene/grid_scene_load_mgr.h"

namespace terrain {

class GridSceneCtrl {
 public:
  using Finished = GridSceneLoadMgr::Finished;

  static GridSceneCtrl& Instance();

  // What was shown of another root goes. False for none.
  bool SetSceneRoot(engine::GameObject* sceneRoot);
  bool SetGridMapDataAsset(const GridMapDataAsset* asset);
  // Numbers of groups, "1 g2 3"; an empty text shows all.
  void UpdateFilterSetting(const std::string& filterSetting);

  // Shows the tiles of this window. The callbacks are called once each, when no urgent tile is missing any longer and
  // when none is: of the latest window, if it changes before.
  void SetCurrentLookCenter(const LookArea& lookAreaOffset, int32_t lookCenterX, int32_t lookCenterY,
                            Finished loadHighPriorityFinishActioncallback, Finished loadAllFinishActioncallback);
  // The next frame works out the window even when the camera stands still.
  void SetForceUpdate() { _forceUpdate = true; }

  engine::GameObject* GetHungGo(const std::string& goName) const;
  engine::Matrix4x4 GetWorldToLocalMatrix() const;

  void ClearMapData();
  // Until the next root is set.
  void Destroy();

  bool Init() const { return _gridMapData && _gridMapData->Init() && _sceneLoadMgr && _sceneRootTrans; }
  int32_t GridSizeX() const { return Of(&GridMapDataAsset::gridSizeX); }
  int32_t GridSizeY() const { return Of(&GridMapDataAsset::gridSizeY); }
  int32_t GridCountX() const { return Of(&GridMapDataAsset::gridCountX); }
  int32_t GridCountY() const { return Of(&GridMapDataAsset::gridCountY); }
  engine::Vector4 GridMapBoundary() const { return Of(&GridMapDataAsset::gridMapBoundary); }
  int32_t LookCenterX() const { return _last.centerX; }
  int32_t LookCenterY() const { return _last.centerY; }
  const LookArea& LookAreaOffset() const { return _last.area; }
  bool ForceUpdate() const { return _forceUpdate; }

 private:
  // Differs from every real one at first.
  struct Window {
    static constexpr float far = std::numeric_limits<float>::infinity();
    int32_t centerX = std::numeric_limits<int32_t>::min(), centerY = centerX;
    LookArea area{far, far, far, far};
  };

  void InitRoot();
  bool CheckEnv() const;
  // What the shaders know of the scene.
  void ResetGlobalData(const GridMapDataAsset& asset) const;
  bool SetFilterSetting(const std::string& filterSetting);
  template <class T>
  T Of(T GridMapDataAsset::*field) const {
    return _gridMapData ? _gridMapData->Asset().*field : T();
  }
  bool CheckLoader(const char* operation) const;

  std::shared_ptr<GridSceneLoadMgr> _sceneLoadMgr = std::make_shared<GridSceneLoadMgr>();
  std::shared_ptr<const GridMapData> _gridMapData;
  engine::Ref<engine::Transform> _sceneRootTrans, _tileRootTrans, _hungRootTrans;
  std::set<int32_t> _displayGoIndex;
  std::vector<bool> _filterDic;  // whether each tile is shown
  Window _last;
  bool _forceUpdate = false;
};

}  // namespace terrain
