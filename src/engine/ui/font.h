// A typeface for text components. No glyphs are drawn: its name is all there is.
#pragma once

#include "engine/asset.h"

namespace engine {

class Font : public AssetOf<Font> {
 public:
  static constexpr const char* KindName = "font";
};

}  // namespace engine
