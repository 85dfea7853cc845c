// A shop that scrolls up and down. Its row of cards scrolls sideways.
//
//   const auto [shop, rows, row, cards] = ShopScreen(game);
#pragma once

#include "engine/ui/scroll_rect.h"
#include "support/screen_game.h"

struct ShopScreen {
  explicit ShopScreen(ScreenGame& game)
      : shop(game.Add<engine::ScrollRect>("shop", {0, 0, 200, 200})),
        rows(game.Add<engine::RectTransform>("rows", {0, -200, 200, 400}, &shop)),
        row(game.Add<engine::ScrollRect>("row", {0, 0, 200, 100}, &rows)),
        cards(game.Add<engine::RectTransform>("cards", {0, 0, 400, 100}, &row)) {
    shop.content = &rows;
    row.content = &cards;
  }
  engine::ScrollRect& shop;
  engine::RectTransform& rows;
  engine::ScrollRect& row;
  engine::RectTransform& cards;
};
