// The dependency table: which bundles a bundle needs, and which bundles others need. `ResManager` owns it. Paths are
// taken as they stand in the table; the game looks through `game::ResDepender`, which takes them as the game asks for
// them.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_set>
#include <vector>

#include "core/files/nrbf.h"
#include "resources/bundles/bundle_needs.h"

namespace resources {

class ResDepender {
 public:
  // Forgets what `AddDependedRes` has added. No table counts as an empty one.
  void SetDependInfo(std::optional<core::TextLists> table);
  // Counts the path as needed by others. Nothing before a table has been set.
  void AddDependedRes(std::string_view path);

  // The table's own list, which the caller may change; null for an unknown path.
  std::vector<std::string>* GetResDepList(std::string_view path);
  bool IsDependedRes(std::string_view path) const { return _resDependSet.contains(path); }
  // The same, whatever extension the path has and the table gave.
  bool IsDependedInAnyVariant(std::string_view path) const;

  // What `game::ResDepender` has worked out of this table.
  std::unique_ptr<BundleNeeds> needs;

 private:
  struct Hash : std::hash<std::string_view> {
    using is_transparent = void;
  };
  using Set = std::unordered_set<std::string, Hash, std::equal_to<>>;

  std::optional<core::TextLists> _resDepInfo;
  Set _resDependSet, _withoutExtension;
};

}  // namespace resources
