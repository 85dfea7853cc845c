// The names of the 32 layers on which game objects stand: the project's settings. A place without a name is free.
#pragma once

#include <algorithm>
#include <array>
#include <string>
#include <string_view>
#include <vector>

namespace engine {

struct Layers {
  std::array<std::string, 32> names{
      "Default", "TransparentFX", "Ignore Raycast", "", "Water", "UI", "", "", "Walkable", "Not Walkable", "Ground",
      "Model", "Land", "DestroyItem", "SceneUI", "UIModel3D", "UIModel", "HideUIModel", "T4M", "Role_Transparent",
      "Role_Black"};

  // -1 when no layer has that name.
  int Find(std::string_view name) const {
    const auto found = name.empty() ? names.end() : std::ranges::find(names, name);
    return found == names.end() ? -1 : int(found - names.begin());
  }
};

// Likewise the layers that order what a camera sees: the first one is drawn first, below all others.
struct SortingLayers {
  std::vector<std::string> names{"Default", "TopView", "GuideView"};

  // Unknown names count as the first.
  int Place(std::string_view name) const {
    const auto found = std::ranges::find(names, name);
    return found == names.end() ? 0 : int(found - names.begin());
  }
};

}  // namespace engine
