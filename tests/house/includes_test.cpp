// Every arrow of the house points down: a file includes only files of its own folder and of folders below it.
#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <regex>

TEST(House, IncludesPointDownward) {
  // From the ground up. Folders on the same floor don't see each other.
  const std::vector<std::vector<std::string>> floors = {
      {"physics"}, {"engine"}, {"lua"}, {"core"}, {"platform_sdk"}, {"net"}, {"update"}, {"resources"}, {"render"},
      {"terrain"}, {"ui"},
      {"physics_game", "animation_fx_sound", "minigames"},
      {"app"},
      {"player"},
  };
  const auto floorOf = [&](const std::string& folder) {
    return std::find_if(floors.begin(), floors.end(),
                        [&](const auto& floor) { return std::count(floor.begin(), floor.end(), folder); }) - floors.begin();
  };
  const std::filesystem::path source = std::filesystem::path(SOURCE_FOLDER) / "src";
  const std::regex include("#include \"([a-z_0-9]+)/");
  int read = 0;
  for (const auto& entry : std::filesystem::recursive_directory_iterator(source)) {
    if (!entry.is_regular_file()) continue;
    const std::string folder = std::filesystem::relative(entry.path(), source).begin()->string();
    const auto floor = floorOf(folder);
    ASSERT_LT(size_t(floor), floors.size()) << folder << " has no place in the house";
    std::ifstream file(entry.path());
    ++read;
    for (std::string line; std::getline(file, line);) {
      std::smatch match;
      if (!std::regex_search(line, match, include) || match[1] == folder) continue;
      EXPECT_LT(floorOf(match[1]), floor) << entry.path() << ": " << line;
      if (folder != "physics_game" && folder != "player") {
        EXPECT_NE(match[1], "physics") << entry.path();
      }
      EXPECT_NE(folder, "physics") << entry.path() << ": " << line;
    }
  }
  EXPECT_GT(read, 0);
}
