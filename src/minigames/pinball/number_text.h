// The number on a shape of a pinball board: a text in the scene with copies behind it for its outline.
#pragma once

#include <array>
#include <string>

#include "engine/scene/game_object.h"
#include "engine/ui/text_mesh.h"

namespace minigames {

class PinBallDisplay;

class PinBallNumber {
 public:
  // Takes the child "HPText" with its "Outline_0" to "Outline_3", or makes a plain one. Texts stand in the shape's
  // sorting group if it has one, else by themselves; `display` may be missing.
  void Setup(engine::GameObject& shape, bool isGrouped, const PinBallDisplay* display);
  void Show(int32_t number);

 private:
  engine::Ref<engine::TextMesh> _text;
  std::array<engine::Ref<engine::TextMesh>, 4> _outlineTexts;
};

}  // namespace minigames
