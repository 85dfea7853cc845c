// What bundles need each other, for the game's resource manager: the framework's table of the same name, asked with
// paths as the game has them.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "resources/bundles/bundle_needs.h"

namespace resources::game {

class ResDepender {
 public:
  // Every path in the list has its extension. Null when the bundle needs no other.
  const std::vector<std::string>* GetResDepList(std::string_view resPath) const;
  // The same with all that follows from it. Ends when the table changes.
  BundleNeeds& Needs() const;
  // Whether another bundle needs it; the extension doesn't matter.
  bool IsDependedRes(std::string_view resPath) const;
};

}  // namespace resources::game
