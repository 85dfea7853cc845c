// Makes land files and the server's chunk maps out of a fight scene: a camera looks at the scene, and what it shows in
// red is land. Inner part of `MapStudio`, which scripts call; one object is one bake, spread over many short steps.
//
// Below the scene's root the object "land" holds the objects "1" to "30". "2" can be destroyed, all others can't; those
// become one piece. Other things that the camera sees must be free of red.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/graphics/camera.h"
#include "engine/graphics/image.h"
#include "engine/graphics/render_target.h"
#include "engine/scene/game_object.h"
#include "terrain/land/land_data.h"
#include "terrain/land/scene_chunk_info.h"

namespace terrain {

enum class GenerationPhase {
  Idle, InitCamera, GenLandTex, GenLandIndexTex, SaveLandServerConfig, ClearEnv, ClearTex, Done
};

// Where land lies: in pixels of the bake's picture, all of them inclusive, then in the world and in cells.
struct BaseLandData {
  int32_t tex_left_x = 10000, tex_right_x = 0, tex_top_y = 0, tex_bottom_y = 10000;
  float w_left = 0, w_right = 0, w_top = 0, w_bottom = 0;
  int32_t land_width = 0, land_height = 0;

  bool IsEmpty() const { return tex_left_x > tex_right_x; }
};

class LandBake {
 public:
  struct Settings {
    LandWBorder border;  // what is played on
    float lenPerUnit = 1;  // pixels in a cell, along each side
    int32_t smothingRect = 1;  // how many pixels around a cell decide with it
  };
  LandBake();
  ~LandBake();
  LandBake(engine::GameObject& root, const Settings& settings);

  // Does the next bit. What it throws leaves all as it was: the next call tries the same again.
  void Step();
  // Takes the camera away and shows the land that was hidden. The results stay.
  void End();

  // Builds the server's maps from the pieces that are there, all at once.
  void MakeChunkMaps(const LandWBorder& border);

  int32_t Progress() const { return _progress; }
  const BaseLandData& Bounds() const { return _base; }
  // What is played on, in cells: left, top, right, bottom.
  engine::Vector4 MapBorder() const;

  // The files; none until they are made, empty for land objects that show no land.
  std::optional<std::string> baseLand, destroyable, notDestroyable;
  // By chunk: all land, then, where both kinds meet, what can't be destroyed; and which kinds there are, 1 for
  // destroyable, 2 for the other, 3 for both.
  std::map<int32_t, std::string> landChunks, mapChunks;
  std::map<int32_t, int32_t> chunkKinds;

  // A camera that sees the scene from the front, red land before black. It draws only when told to.
  static engine::Camera& MakeCamera(engine::GameObject& root, float orthographicSize, engine::RenderTarget* target);

 private:
  struct Piece {
    std::optional<std::string> LandBake::*result;
    std::vector<engine::Ref<engine::GameObject>> objects;
    BaseLandData bounds;
    std::optional<LandData> land;
  };
  struct ChunkMaps;
  struct Picture {
    engine::PixelArea area;
    engine::Image pixels;
  };

  // Ends the bake with an error: another try would end the same way.
  [[noreturn]] void GiveUp(const char* reason);
  void InitCamera();
  void FindAllLand();
  void ListPieces();
  void BakePieces();
  void ShowLand();
  void MarkCells(Piece& piece, const engine::PixelArea& block);

  ChunkMaps StartChunkMaps(const LandWBorder& border) const;
  // The next columns; true when the maps are complete.
  bool MarkColumns(ChunkMaps& maps);

  static engine::PixelArea Block(int32_t index);
  // Draws only that part of the scene: all of it at once would stall a phone.
  Picture Read(const engine::PixelArea& area) const;
  static void Widen(BaseLandData& bounds, const Picture& picture);
  void Measure(BaseLandData& bounds) const;
  int32_t InCells(float length) const;
  // `border` in cells of the base land.
  CellArea PlayedCells(const LandWBorder& border) const;

  engine::Ref<engine::GameObject> _root;
  Settings _settings;
  GenerationPhase _phase = GenerationPhase::Idle;
  int32_t _progress = 0;
  engine::Ref<engine::Camera> _camera;
  engine::Ref<engine::RenderTarget> _target;
  BaseLandData _base;
  std::vector<Piece> _pieces;
  size_t _piece = 0;
  int32_t _block = 0;
  std::unique_ptr<ChunkMaps> _maps;  // those under way
  bool _isLandHidden = false, _isSecondPass = false;
};

}  // namespace terrain
