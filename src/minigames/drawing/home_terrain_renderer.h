// The ground of the home scene: diamonds on the x-z plane, all in one mesh. Scripts build it and lay the tiles; the
// object's mesh filter gets the mesh, once a frame at most.
//
//   ground:BuildMesh(100, 4, 2)         -- for some 100 cells; the atlas has 4 x 2 pictures
//   ground:SetTile(0, 3, 5, false)      -- the sixth, from the upper left; one below 0 hides the cell
#pragma once

#include <cstdint>
#include <unordered_map>
#include <vector>

#include "engine/graphics/mesh.h"
#include "engine/graphics/texture.h"
#include "engine/scene/component.h"

namespace minigames {

class HomeTerrainRenderer : public engine::Component {
 public:
  static void Fields(auto& f) {
    engine::List<&HomeTerrainRenderer::tileWidth, &HomeTerrainRenderer::tileHeight, &HomeTerrainRenderer::atlas,
                 &HomeTerrainRenderer::tileUVs, &HomeTerrainRenderer::selectedTileType,
                 &HomeTerrainRenderer::selectedTileFlipX, &HomeTerrainRenderer::testCSPaint>(f);
  }

  float tileWidth = 2, tileHeight = 1;
  std::vector<engine::Rect> tileUVs;  // the part of the atlas that each type shows
  // Kept for the scripts.
  engine::Ref<engine::Texture> atlas;
  int32_t selectedTileType = 0;
  bool selectedTileFlipX = false, testCSPaint = false;

  static constexpr int32_t MaxTiles = 1000000;

  // An empty ground, which grows with its cells. Throws when the object has no mesh filter, or for an atlas without
  // tiles or with too many.
  void BuildMesh(int32_t capacity, int32_t columns, int32_t rows);
  void GenerateTileUVs(int32_t columns, int32_t rows);
  // These throw, and change nothing, before there is a mesh and for a type that there isn't.
  void SetTile(int32_t gx, int32_t gy, int32_t type, bool flip);
  // Centre and height count only when the cell is new.
  void SetTileByWorldPos(int32_t gx, int32_t gy, float wx, float wy, int32_t type, bool flip);

  engine::Vector3 GridToWorld(int32_t gx, int32_t gy) const;
  // The cell around the place, as gx and gy.
  std::pair<int32_t, int32_t> WorldToGrid(engine::Vector3 place) const;
  static int64_t EncodeKey(int32_t gx, int32_t gy) { return int64_t(uint64_t(int64_t(gx)) << 32 | uint32_t(gy)); }

  void OnLateFrame() override;

 private:
  engine::Ref<engine::Mesh> _mesh;
  engine::Geometry _shape;  // four points a cell
  std::unordered_map<int64_t, size_t> _tileVertexStart;
  bool _meshDirty = false;
};

// Marks an object for the scripts.
class IsoGridSelector : public engine::Component {};

}  // namespace minigames
