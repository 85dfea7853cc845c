// The two tables that the resource layer is set up with, each the main asset of a bundle in the theme park's folder.
// The producer tools write them.
#pragma once

#include <optional>
#include <string_view>

#include "core/files/nrbf.h"

namespace resources {

// Bundle -> the bundles that it needs directly, in the order in which to load them.
inline constexpr std::string_view DependencyTable = "abDepList.ab";
// Resource, without extension -> the names of its variants, by quality level.
inline constexpr std::string_view VariantTable = "abVarList.ab";

// The downloaded file before the installed one. None when there is no such bundle or no table in it.
std::optional<core::TextLists> LoadResTable(std::string_view name);

}  // namespace resources
