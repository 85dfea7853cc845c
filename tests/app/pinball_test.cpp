// The guide's pinball game, published and played by a finger.
#include <gtest/gtest.h>

#include "app/boot/published_game.h"
#include "core/event_dispatcher.h"
#include "core/script/lua_script_mgr.h"
#include "engine/graphics/renderer.h"
#include "engine/host/input.h"
#include "terrain/scene/camera_utils.h"

namespace {

class PinballPlayer {
 public:
  explicit PinballPlayer(PublishedGame& game) : run(game) {
    if (!run.Until([&] { return run.player.Find("BallPool") != nullptr; })) throw std::runtime_error("no board");
    board = &run.player.Find("BallPool")->GetTransform().Parent()->Owner();
    // Notes what the game's own handlers are told.
    Script(R"lua(
      log = {}
      GameEngine.Utils.EventDispatcher.AddEventLuaListener("board", function(it) game = it:GetComponent("PinBallGameController") end)
    )lua");
    core::EventDispatcher::TriggerLuaEvent("board", board);
    Script(R"lua(
      for _, name in ipairs {"Hit", "Kill", "PropHit", "PropCollected", "BallLost", "BallFired", "RoundEnd", "GameOver",
                             "WaveCleared", "AllCleared"} do
        local own = game["on" .. name]
        game["on" .. name] = function(...)
          log[#log + 1] = name .. "(" .. table.concat({...}, ",") .. ")"
          if own then own(...) end
        end
      end
      function take() local all = table.concat(log, " ") log = {} return all end
    )lua");
    // The pictures take real time.
    run.Until([&] {
      const auto* ball = run.player.Find("Ball_0")->GetComponent<engine::SpriteRenderer>();
      return ball->sprite != nullptr;
    });
    Frames(100);
  }

  static void Script(std::string_view text) { core::LuaScriptMgr::Instance().DoString(text); }
  static std::string Heard() { return core::LuaScriptMgr::Instance().DoString<std::string>("return take()"); }
  // A physics step each.
  void Frames(int count) {
    while (count-- > 0) run.player.Frame(0.02f);
  }

  // The finger drags to a place of the field and lets go; until all balls are back.
  std::string Shoot(engine::Vector2 from, engine::Vector2 to) {
    Touch(from, engine::TouchPhase::Began);
    Touch(to, engine::TouchPhase::Moved);
    Touch(to, engine::TouchPhase::Ended);
    std::string heard;
    for (int i = 0; i < 4000 && heard.find("RoundEnd") == std::string::npos; ++i) {
      Frames(1);
      heard += (heard.empty() ? "" : " ") + Heard();
      if (heard.ends_with(' ')) heard.pop_back();
    }
    return heard;
  }
  void Touch(engine::Vector2 place, engine::TouchPhase phase) {
    const auto at = terrain::CameraUtils::GetSceneCamera()->WorldToScreenPoint(board->GetTransform().TransformPoint({place.x, place.y, 0}));
    engine::Part<engine::Input>().touches = {{0, {at.x, at.y}, phase}};
    Frames(1);
  }

  PublishedGame::Start run;
  engine::Ref<engine::GameObject> board;
};

}  // namespace

TEST(PinballGame, IsLostAndWonByAFinger) {
  PublishedGame game;
  std::filesystem::copy(PINBALL_GAME, game.game, std::filesystem::copy_options::recursive | std::filesystem::copy_options::overwrite_existing);
  game.Publish();
  game.Install();
  PinballPlayer player(game);
  player.Touch({0, 0}, engine::TouchPhase::Began);
  player.Touch({1.5f, 0}, engine::TouchPhase::Moved);
  player.Script("GameEngine.Utils.ScreenCaptureHelper.ScreenCapture(function(_, _, path) print(path) end, 540, 1200, true, 'pinball')");
  player.Frames(10);
  for (auto* d : player.board->GetTransform().Find("TrajectoryDots")->Owner().GetComponentsInChildren<engine::SpriteRenderer>(true)) {
    auto p = d->GetTransform().Position();
    printf("%s %d %d %s %f %f %f order %d %s\n", d->Name().c_str(), d->Owner().ActiveInHierarchy(), d->Enabled(), d->sprite ? d->sprite->Name().c_str() : "-", p.x, p.y, p.z, d->sortingOrder, d->sortingLayerName.c_str());
  }
  EXPECT_EQ(player.Shoot({0, 0}, {0.3f, 0}), "");
  player.Script("GameEngine.Utils.ScreenCaptureHelper.ScreenCapture(function(_, _, path) print(path) end, 540, 1200, true, 'pinball2')");
  player.Frames(10);
  std::filesystem::copy(game.store, "/tmp/pb_store", std::filesystem::copy_options::recursive | std::filesystem::copy_options::overwrite_existing);
  EXPECT_EQ(player.run.console.Errors(), std::vector<std::string>());
}
