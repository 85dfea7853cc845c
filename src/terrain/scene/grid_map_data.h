// A large scene cut into equal cells on the ground plane of its root, as content and as the index that streaming asks:
// which tiles touch the cells around a place. A tile may stand in several cells.
#pragma once

#include <cstdint>
#include <limits>
#include <set>
#include <string>
#include <vector>

#include "engine/scene/asset.h"

namespace terrain {

struct SerializableListInfo {
  static void Fields(auto& f) { engine::List<&SerializableListInfo::list>(f); }
  std::vector<int32_t> list;
};

// An instance of a template. All zero: no tile.
struct TileGoRefInfo {
  static void Fields(auto& f) {
    engine::List<&TileGoRefInfo::srcPrefabIndex, &TileGoRefInfo::groupIndex, &TileGoRefInfo::priority,
                 &TileGoRefInfo::pos, &TileGoRefInfo::scale, &TileGoRefInfo::rotation, &TileGoRefInfo::hideActive>(f);
  }
  friend bool operator==(const TileGoRefInfo&, const TileGoRefInfo&) = default;

  int32_t srcPrefabIndex = 0;  // in `srcPrefabPathList`
  int32_t groupIndex = 0;      // what the filter shows or hides together
  int32_t priority = 0;        // the highest load first
  engine::Vector3 pos, scale;
  engine::Quaternion rotation{0, 0, 0, 0};
  bool hideActive = false;  // inactive while it is placed
};

// A named place for scripts.
struct HungGoInfo {
  static void Fields(auto& f) {
    engine::List<&HungGoInfo::goName, &HungGoInfo::pos, &HungGoInfo::scale, &HungGoInfo::rotation>(f);
  }
  std::string goName;
  engine::Vector3 pos, scale;
  engine::Quaternion rotation;
};

class GridMapDataAsset : public engine::AssetOf<GridMapDataAsset> {
 public:
  static constexpr const char* KindName = "gridMapData";
  static void Fields(auto& f) {
    engine::List<&GridMapDataAsset::gridSizeX, &GridMapDataAsset::gridSizeY, &GridMapDataAsset::gridCountX,
                 &GridMapDataAsset::gridCountY, &GridMapDataAsset::minlookAreaX, &GridMapDataAsset::maxlookAreaX,
                 &GridMapDataAsset::minlookAreaY, &GridMapDataAsset::maxlookAreaY, &GridMapDataAsset::openHalfGrid,
                 &GridMapDataAsset::gridMapBoundary, &GridMapDataAsset::gridDataNet,
                 &GridMapDataAsset::srcPrefabPathList, &GridMapDataAsset::tileGoRefList, &GridMapDataAsset::hungGoList>(
        f);
  }
  bool HoldsOthers() const override { return false; }

  int32_t gridSizeX = 0, gridSizeY = 0;  // of a cell, along x and z of the root
  int32_t gridCountX = 0, gridCountY = 0;
  // How far from the centre a window may reach, in cells.
  int32_t minlookAreaX = std::numeric_limits<int32_t>::min(), maxlookAreaX = std::numeric_limits<int32_t>::max();
  int32_t minlookAreaY = std::numeric_limits<int32_t>::min(), maxlookAreaY = std::numeric_limits<int32_t>::max();
  bool openHalfGrid = true;  // the ends of a window go to the nearest whole cell, else to the one below
  engine::Vector4 gridMapBoundary;  // for shaders
  std::vector<SerializableListInfo> gridDataNet;  // the tiles of each cell; cell (x, y) is number x * gridCountY + y
  std::vector<std::string> srcPrefabPathList;
  std::vector<TileGoRefInfo> tileGoRefList;
  std::vector<HungGoInfo> hungGoList;
};

// From the centre cell, in cells; fractions count.
struct LookArea {
  static void Fields(auto& f) {
    f("x", &LookArea::lowX);
    f("y", &LookArea::highX);
    f("z", &LookArea::lowZ);
    f("w", &LookArea::highZ);
  }
  friend bool operator==(const LookArea&, const LookArea&) = default;
  float lowX = 0, highX = 0, lowZ = 0, highZ = 0;
};

// Keeps a copy of the content, which may be unloaded. What is wrong goes to the console.
class GridMapData {
 public:
  explicit GridMapData(const GridMapDataAsset& asset);

  // False when cells and lists don't fit together.
  bool Init() const { return _init; }
  const GridMapDataAsset& Asset() const { return _asset; }

  // Fills the set with the tiles that the filter, a flag for each tile, lets through. False before `Init`.
  bool GetDisplayGoIndex(const LookArea& lookAreaOffset, int32_t lookCenterX, int32_t lookCenterY,
                         const std::vector<bool>& filter, std::set<int32_t>& displayGoIndex) const;
  // Null outside the grid.
  const std::vector<int32_t>* GetInGridIndexList(int32_t x, int32_t y) const;
  // The empty tile for a wrong index.
  TileGoRefInfo GetTileGoRefInfo(int32_t goIndex) const;
  // Null for a wrong index.
  const std::string* GetSrcPrefabPath(int32_t srcPrefabIndex) const;

 private:
  bool InitGridNet() const;

  GridMapDataAsset _asset;
  bool _init;
};

}  // namespace terrain
