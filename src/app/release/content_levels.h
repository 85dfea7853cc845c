// The file "levels.txt" of a game: what players fetch later than the rest. The first start leaves it out; the scripts
// ask for a level with `DownloadDLC`, and whatever is loaded before then comes by itself.
//
//   1 park/         all whose resource path begins so belong to level 1
//   2 park/night/   the longest beginning counts
//   0 extra/        to none: each comes when it is asked for, the rest with the highest level; films never all at once
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace app {

inline constexpr const char* LevelsFile = "levels.txt";
inline constexpr std::string_view Atlases = "UI/Atlas/Asset/";

class ContentLevels {
 public:
  // Throws PackError, with file and line in front; so does `CheckUse`.
  explicit ContentLevels(std::string_view text);

  // As version lists have it, see update/game/game_version_entry.h.
  int32_t TypeOf(std::string_view path);
  int32_t Highest() const;
  // A line that no path has matched so far is a mistake.
  void CheckUse() const;

 private:
  struct Line {
    int number;
    int32_t level;
    std::string beginning;
    bool isUsed = false;
  };
  std::vector<Line> _lines;  // the longest beginning first
};

}  // namespace app
