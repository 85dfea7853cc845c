#include <gtest/gtest.h>

#include "app/boot/published_game.h"

// A hero waves for a second, and a sign is seen for a while: the smallest game with a timeline, as the guide shows it.
TEST(PublishedTimeline, MovesAndShowsWhatAScriptBindsToIt) {
  PublishedGame game;
  game.Write("assets/shows/hello.asset", R"({"timeline": {"tracks": [
  {"name": "hero", "type": "Animation", "clips": [{"start": 1, "animation": "clips/wave"}]},
  {"name": "sign", "type": "Activation", "clips": [{"start": 2, "duration": 1.5}]}     // is seen from 2 s to 3.5 s
]}})");
  game.Write("assets/clips/wave.asset",
             R"({"animation": {"curves": [{"property": "position.x", "curve": [[[0, 0], [1, 8]]]}]}})");
  game.Write("game/launcher.lua", R"(return {start = function()
    local hero, sign = Engine.GameObject.New("hero"), Engine.GameObject.New("sign")
    local show = Game.UI.TimelineDirectorHelper.New(1)
    show:LoadTimelineAsset("shows/hello", function()
      show:AddGameObjectBinding("hero", hero)
      show:AddGameObjectBinding("sign", sign)
      show:InitEvents(function()
        show:OnDestroy()
        print("it ends", hero.transform.position.x, sign.activeSelf)
      end)
      show:OnPlay()
    end)
    Frame.Update:Add(function()
      local time = show:GetCurTime()
      if time == 0 then return end
      local x = hero.transform.position.x
      assert((x > 0) == (time > 1) and (x < 8) == (time < 2), "the hero is elsewhere at " .. time)
      assert(sign.activeSelf == (time >= 2 and time < 3.5), "the sign is wrong at " .. time)
    end)
  end})");
  game.Publish();
  game.Install();
  PublishedGame::Start run(game);
  ASSERT_TRUE(run.Until([&] { return run.player.Find("UIRoot/TimelineSystem/1") != nullptr; }));
  for (int i = 0; i < 1000 && !run.console.Has("it ends"); ++i) run.player.Frame(0.1f);
  EXPECT_TRUE(run.console.Has("it ends\t8\tfalse"));
  EXPECT_EQ(run.player.Find("UIRoot/TimelineSystem/1"), nullptr);
  EXPECT_EQ(run.console.Errors(), std::vector<std::string>());
}
