// The door of the map makers' scripts: bakes the land files of a fight scene and the server's maps, and takes pictures
// of it.
//
//   MapStudio.StartGeneration(root, border, false, 1)
//   -- then, each frame until MapStudio.GetGenerationProgress() is 100
//   MapStudio.UpdateGeneration()
//   -- then take MapStudio.binaryLandBaseData and the others
//
// A border is top, bottom, left, right in units of the world. Failures of a step are printed and raise the script event
// "UpdateGenerationFailed"; the next call tries that step again.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/graphics/material.h"
#include "engine/graphics/render_target.h"
#include "engine/graphics/renderer.h"
#include "engine/math.h"
#include "engine/parts.h"
#include "engine/scene/game_object.h"
#include "terrain/land/land_bake.h"

namespace terrain {

class MapStudio {
 public:
  using Bytes = std::optional<std::string>;

  // Drops the results of the last bake. A root that doesn't stand upright at the world's origin in its own size starts
  // none.
  static void StartGeneration(engine::GameObject* root, engine::Vector4 border, bool is_dynamic, int32_t smothing);
  static void UpdateGeneration();
  static int32_t GetGenerationProgress() { return Bake().Progress(); }

  // Each call keeps its answer in the property beside.
  static engine::Vector4 GetMapBorder();       // in cells: left, top, right, bottom
  static engine::Vector4 GetSceneBorder();     // of the land: top, bottom, left, right
  static engine::Vector2 GetMapWidthHeight();  // in cells
  static engine::Vector4& mapBorder() { return State()._mapBorder; }
  static engine::Vector4& sceneBorder() { return State()._sceneBorder; }
  static engine::Vector2& mapWidhtHeight() { return State()._mapWidhtHeight; }

  // Pixels in a cell, along each side; counts for the next bake.
  static float& lenPerUnit() { return State()._lenPerUnit; }
  static bool& needColliderData() { return State()._needColliderData; }  // kept for the scripts

  static const Bytes& binaryLandBaseData() { return Bake().baseLand; }
  static const Bytes& binaryLandDestroyData() { return Bake().destroyable; }
  static const Bytes& binaryLandNotDestroyData() { return Bake().notDestroyable; }
  static const std::map<int32_t, std::string>& GetBinaryServerLandChunkData() { return Bake().landChunks; }
  static const std::map<int32_t, std::string>& GetBinaryServerMapChunkData() { return Bake().mapChunks; }
  static const std::map<int32_t, int32_t>& GetBinaryServerChunkInfoData() { return Bake().chunkKinds; }
  static void SaveLandServerConfig(engine::Vector4 border);
  static std::map<std::string, std::string> GenServerFiles() { return {}; }

  // Pictures of the scene. The textures stay until `ClearTexPhase`; the JPEG file is made from the latest.
  static engine::RenderTarget* GenClientMapImageTexture(engine::GameObject* root, float orthographicSize);
  static std::string GenClientMapImage(float orthographicSize);
  // The middle of the texture as a PNG file in the folder "MapStudio" of the persistent store; the answer is its path.
  static std::string SaveLocalImageFile(const engine::Texture& tex, const std::string& name, int32_t crop_width,
                                        int32_t crop_height);

  static void ClearEnvPhase();
  static void ClearTexPhase();
  static void ClearAllEnv();

  // For preparing scenes; a layer of -1 is none. With sprite renderers only their objects get the layer, and the others
  // stay as they are.
  static void SetShaderAndLayer(const std::optional<std::vector<engine::Renderer*>>& renderers, engine::Shader* shader,
                                int32_t layer, const std::optional<std::vector<engine::SpriteRenderer*>>& sprites);

 private:
  static MapStudio& State() { return engine::Part<MapStudio>(); }
  static LandBake& Bake() { return *State()._bake; }
  static void Reset(std::shared_ptr<LandBake> next);

  engine::Vector4 _mapBorder, _sceneBorder;
  engine::Vector2 _mapWidhtHeight;
  float _lenPerUnit = 1;
  bool _needColliderData = true;

  engine::Ref<engine::GameObject> _root;
  std::vector<engine::Ref<engine::RenderTarget>> _previews;
  std::shared_ptr<LandBake> _bake = std::make_shared<LandBake>();
  bool _isUpdating = false;
};

}  // namespace terrain
