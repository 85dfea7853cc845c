// Takes the fingers in its rectangle and shows nothing.
#pragma once

#include "engine/ui/graphic.h"

namespace ui {

class EmptyRaycast : public engine::Graphic {
 protected:
  void OnPopulateMesh(engine::VertexBuilder&) override {}
};

}  // namespace ui
