// Names that everybody who fetches or stores resources has to agree on.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>
#include <utility>

namespace update {

struct GameCommPaths {
  // Files under way; each writer has its own: bundle downloads, none, threaded downloads of single files, the local
  // version list, files out of update packages, update packages. Start-up deletes what was left behind.
  static constexpr std::array<std::string_view, 6> DownloadTMPSuffixs = {".dlt1", ".dlt2", ".dlt3",
                                                                         ".dlt4", ".dlt5", ".dlt6"};
  // Quality variants of a resource and their levels.
  static constexpr std::array<std::pair<std::string_view, int32_t>, 7> variantSequence = {
      {{"sd", 0}, {"hd", 1}, {"fhd", 2}, {"uhd", 3}, {"hv", 4}, {"shv", 5}, {"ab", 6}}};
};

}  // namespace update
