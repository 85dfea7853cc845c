#include "engine/player.h"

#include "support/game_fixture.h"

using namespace engine;

TEST(Player, CountsFramesAndTime) {
  GameFixture game;
  game.RunFor(1);
  EXPECT_NEAR(game.player.clock.Time(), 1, 1e-4);
  EXPECT_TRUE(game.console.Errors().empty());
}
