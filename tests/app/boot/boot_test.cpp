#include <gtest/gtest.h>

#include "app/boot/published_game.h"
#include "core/files/path_utils.h"
#include "engine/file_io.h"

using Start = PublishedGame::Start;
using Paths = std::set<std::string>;

namespace {

const Paths Lists{"config.txt", "kernel.json", "public/res/VeskThemePark/mmo/DriverVersion.txt"};

std::string Script(const std::string& text) { return "return {start = function() print('" + text + "') end}"; }

Paths Besides(Paths paths, const Paths& known) {
  std::erase_if(paths, [&](const std::string& path) { return known.contains(path); });
  return paths;
}

}  // namespace

TEST(Boot, FetchesWhatTheDeviceLacksAndNothingElse) {
  PublishedGame game;
  game.Publish();
  game.Install();
  const auto play = [&](const std::string& text) {
    Start run(game);
    EXPECT_TRUE(run.Says(text));
    EXPECT_EQ(run.console.Errors(), std::vector<std::string>());
  };
  play("hello");
  EXPECT_GT(game.Requested().size(), Lists.size() + 13);
  play("hello");
  EXPECT_EQ(game.Requested(), Lists);

  game.Write("game/launcher.lua", Script("changed"));
  EXPECT_EQ(game.Publish().changed, 1);
  play("changed");
  const Paths update = Besides(game.Requested(), Lists);
  EXPECT_EQ(update.size(), 2u);  // the list of all files and the bundle with the script
  EXPECT_TRUE(update.contains("public/res/VeskThemePark/mmo/GameVersion_2.ab"));

  // The next update in one piece.
  game.options.updatePackage = true;
  game.Write("game/launcher.lua", Script("packed"));
  EXPECT_EQ(game.Publish().package, "up_c_1_10000.zip");
  play("packed");
  EXPECT_EQ(Besides(game.Requested(), Lists), (Paths{"public/pkg/up_c_1_10000.zip", "public/res/VeskThemePark/mmo/GameVersion_3.ab"}));

  // A new application over the old store: what was downloaded serves on.
  game.options.updatePackage = false;
  game.options.version = "1.1.0";
  game.Write("game/launcher.lua", Script("new"));
  game.Publish();
  game.Install();
  play("new");
  EXPECT_EQ(Besides(game.Requested(), Lists).size(), 2u);
  play("new");
  EXPECT_EQ(game.Requested(), Lists);
}

TEST(Boot, RunsAgainWhenTheScriptsWantIt) {
  PublishedGame game;
  game.Write("game/launcher.lua", R"(return {start = function()
    local marks = Plugins.Utils.FileUtils
    local mark = Plugins.Utils.PathUtils.root .. "/mark"
    print(marks.IsFileExists(mark) and "second" or "first")
    if marks.IsFileExists(mark) then return end
    marks.CreateTxtFile(mark, "")
    GameEngine.Utils.GameExtensions.ResetToDriver()
  end})");
  game.Publish();
  game.Install();
  Start run(game);
  EXPECT_TRUE(run.Says("first"));
  EXPECT_TRUE(run.Says("second"));
  EXPECT_EQ(run.console.Errors(), std::vector<std::string>());
}

TEST(Boot, KeepsTheInterfaceOverTheScene) {
  PublishedGame game;
  game.Write("game/launcher.lua", R"(return {start = function()
    local New = Engine.GameObject.New
    New("GameSceneCamera"):AddComponent("Camera")
    local place = {x = 0, y = 1, z = 9}
    GameEngine.GameUse.UIFollowTargetMgr.instance:BindWorldPos(New("mark"), place, false, true)
  end})");
  game.Publish();
  game.Install();
  Start run(game);
  EXPECT_TRUE(run.Until([&] {
    const engine::GameObject* mark = run.player.Find("mark");
    return mark && mark->GetTransform().Position() == engine::Vector3{0, 1, 9};
  }));
}

TEST(Boot, GoesToAnotherServerWhenTheFirstIsDown) {
  PublishedGame game;
  const std::string backup = game.server.Url({}, 1);
  game.options.backups = {backup.substr(7, backup.size() - 8)};
  game.Publish();
  game.Install();
  game.server.Close(0);
  Start run(game);
  EXPECT_TRUE(run.Says("hello"));
}

TEST(Boot, WaitsForAServer) {
  PublishedGame game;
  game.Publish();
  game.Install();
  game.server.Fail("config.txt", ContentServer::Always, 503);
  Start run(game);
  engine::GameObject* dialog = nullptr;
  const auto isShown = [&] {
    dialog = run.player.Find("ConfirmPanel");
    return dialog && dialog->ActiveInHierarchy();
  };
  ASSERT_TRUE(run.Until(isShown));
  game.server.Mend("config.txt");
  for (int i = 0; i < 7; ++i) run.player.Frame(1);  // it confirms itself
  EXPECT_FALSE(isShown());
  EXPECT_TRUE(run.Says("hello"));
}
