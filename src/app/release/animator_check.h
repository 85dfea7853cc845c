// Finds mistakes in the files that tell how characters are animated, before a player's phone does.
#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "engine/scene/fields.h"

namespace app {

// Whether the system itself reads that resource as such a file.
bool IsAnimatorFile(std::string_view resource);

// Whether there is a resource of that path that fits.
using HasResource = std::function<bool(std::string_view path, engine::RefCodec::Fits fits)>;

// Throws std::invalid_argument, with the line in front.
void CheckAnimatorFile(std::string_view resource, const std::string& text, const HasResource& has);

}  // namespace app
