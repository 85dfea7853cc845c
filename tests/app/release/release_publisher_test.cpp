#include "app/release/release_publisher.h"

#include <fstream>
#include <set>

#include "support/logged_game.h"

using namespace app;
namespace fs = std::filesystem;

namespace {

struct Publishing : LoggedGame {
  const fs::path content = folder.path / "content", site = folder.path / "site", package = folder.path / "application";
  ReleaseOptions options{.baseUrl = "http://a.com", .backups = {"b.com"}};

  void Write(const std::string& path, const std::string& bytes) const {
    fs::create_directories((content / path).parent_path());
    std::ofstream(content / path, std::ios::binary) << bytes;
  }
  std::set<std::string> Files(const fs::path& below) const {
    std::set<std::string> names;
    for (const auto& file : fs::recursive_directory_iterator(below))
      if (file.is_regular_file()) names.insert(fs::relative(file.path(), below).generic_string());
    return names;
  }
};

}  // namespace

TEST(ReleasePublisher, GivesNewNumbersToWhatHasChanged) {
  const Publishing game;
  game.Write("vesk.jar", "host");
  game.Write("ui/a.ab", "one");
  game.Write("ui/b.ab", "two");
  EXPECT_EQ(PublishRelease(game.content, game.site, game.options).build, 1);
  const auto first = game.Files(game.site);
  EXPECT_EQ(first, (std::set<std::string>{"config.txt", "kernel.json", "public/GameVersion.txt", "public/res/ui/a_1.ab",
                                          "public/res/ui/b_1.ab", "public/res/vesk_1.jar",
                                          "public/res/VeskThemePark/mmo/DriverVersion.txt",
                                          "public/res/VeskThemePark/mmo/GameVersion_1.ab"}));

  const ReleaseSummary again = PublishRelease(game.content, game.site, game.options);
  EXPECT_EQ(again.build, 1);
  EXPECT_EQ(again.changed, 0);
  EXPECT_EQ(game.Files(game.site), first);

  game.Write("ui/b.ab", "three");
  ReleaseOptions withPackage = game.options;
  withPackage.updatePackage = true;
  const ReleaseSummary update = PublishRelease(game.content, game.site, withPackage);
  EXPECT_EQ(update.build, 2);
  EXPECT_EQ(update.changed, 1);
  EXPECT_EQ(update.package, "up_c_1_10000.zip");
  auto second = first;
  second.insert({"public/res/ui/b_2.ab", "public/res/VeskThemePark/mmo/GameVersion_2.ab", "public/pkg/up_c_1_10000.zip"});
  EXPECT_EQ(game.Files(game.site), second);
}

TEST(ReleasePublisher, PutsIntoTheApplicationWhatItShallBring) {
  const Publishing game;
  game.Write("vesk.jar", "host");
  game.Write("VeskThemePark/cn/Vesk/Driver/INContent.ab", "texts");
  game.Write("font.ab", "letters");
  game.Write("game.ab", "much");
  PublishRelease(game.content, game.site, game.options);
  MakeApplicationPackage(game.site, game.package, game.options, [](std::string_view path) { return path == "font.ab"; });
  EXPECT_EQ(game.Files(game.package),
            (std::set<std::string>{"UrlList_Android.txt", "VeskThemePark/cn/Vesk/Driver/INContent.ab",
                                   "VeskThemePark/mmo/DriverVersion.txt", "VeskThemePark/mmo/GameVersion.ab", "font.ab",
                                   "vesk.jar"}));
  EXPECT_EQ(game.ReadFile(game.package / "font.ab"), "letters");
}

TEST(ReleasePublisher, RefusesNamesThatListsCannotHold) {
  const Publishing game;
  game.Write("a,b.ab", "one");
  EXPECT_THROW(PublishRelease(game.content, game.site, game.options), ReleaseError);
}
