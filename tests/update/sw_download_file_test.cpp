#include "update/sw_download_file.h"

#include "core/files/md5_hash.h"
#include "engine/file_io.h"
#include "support/content_server.h"
#include "support/logged_game.h"
#include "update/simple_downloader.h"

using namespace update;

namespace {

struct FileDownloads : testing::Test {
  FileDownloads() { SWDownloadFile::retryWaitMilliseconds = 1; }
  ~FileDownloads() override { SWDownloadFile::retryWaitMilliseconds = 4000; }

  int32_t Download(const std::string& md5, bool isResumed = true) {
    SWDownloadFile download(server.Url("a"), md5, file, isResumed);
    std::vector<int32_t> results;
    download.Start([&](int32_t result, const std::string&) { results.push_back(result); });
    EXPECT_TRUE(game.UntilReal([&] { download.Update(); return !results.empty(); }));
    download.Update();
    EXPECT_EQ(results.size(), 1u);
    return results.front();
  }

  LoggedGame game;
  ContentServer server;
  const std::string bytes = std::string(30'000, 'a') + std::string(30'000, 'b'), md5 = core::MD5Hash::Get(bytes);
  const std::string file = game.folder.path / "new" / "a.mp4", temporary = file + ".dlt3";
};

}  // namespace

TEST_F(FileDownloads, SaveTheFileOrKeepTheOldOne) {
  server.Put("a", bytes);
  server.Fail("a", 2, 500);
  EXPECT_EQ(Download(md5), 0);
  EXPECT_EQ(game.ReadFile(file), bytes);

  EXPECT_EQ(Download(std::string(32, '0')), -2);
  server.Fail("a", 3, 500);
  EXPECT_EQ(Download(md5), -1);
  server.CutOff("a", 1, 50'000);
  EXPECT_EQ(Download(md5, false), -1);
  EXPECT_EQ(game.ReadFile(file), bytes);
  EXPECT_FALSE(std::filesystem::exists(temporary));

  std::filesystem::create_directory(temporary);
  EXPECT_EQ(Download(md5), -3);
}

TEST_F(FileDownloads, GoOnWhereTheyBrokeOff) {
  server.Put("a", bytes);
  struct { std::string left; bool isIgnored; const char* range; } const cases[] = {
      {bytes.substr(0, 40'000), false, "bytes=40000-"},
      {bytes.substr(0, 40'000), true, "bytes=40000-"},
      {bytes, false, nullptr},                    // all there: no request
      {bytes + "longer", false, "bytes=60006-"},  // no beginning of this file
  };
  for (const auto& [left, isIgnored, range] : cases) {
    std::filesystem::create_directories(game.folder.path / "new");
    std::filesystem::remove(file);
    ASSERT_TRUE(engine::ReplaceFile(temporary, left));
    if (isIgnored) server.IgnoreRange("a", 1);
    const size_t before = server.Requests().size();
    EXPECT_EQ(Download(md5), 0) << left.size();
    EXPECT_TRUE(game.ReadFile(file) == bytes);
    const auto requests = server.Requests();
    ASSERT_EQ(requests.size() > before, range != nullptr);
    if (range) {
      EXPECT_EQ(requests[before].Header("Range"), range);
    }
  }
}

TEST_F(FileDownloads, EndWithTheirOwner) {
  server.Put("a", bytes);
  server.Stall("a", 1, 100);
  {
    SWDownloadFile download(server.Url("a"), md5, file, true);
    download.Start([](int32_t, const std::string&) { FAIL(); });
    ASSERT_TRUE(game.UntilReal([&] { return download.Update() > 0; }));
  }
  EXPECT_TRUE(std::filesystem::exists(temporary));
}

TEST(SimpleDownloader, PutsTheVersionIntoTheAddress) {
  LoggedGame game;
  struct { const char* url; const char* versioned; const char* message; } const cases[] = {
      {"Vesk/Lua/lua1.ab", "Vesk/Lua/lua1_7.ab", nullptr},
      {"http://h/{0}/a.ab", "http://h/md5/a_7.ab", nullptr},
      {"a.ab", "a_7.ab", "SimpleDownloader url not have slash(a.ab)"},
      {"a.b/c", "a.b/c_7", "SimpleDownloader url not have ext(a.b/c)"},
      {"c", "c_7", "SimpleDownloader url not have ext(c)"},
      {"", "", "SimpleDownloader url is empty"},
      {"h/{1}/a.ab", "h/{1}/a.ab", "UVRFileUrl op(h/{1}/a.ab/md5/7) error("},
  };
  for (const auto& [url, versioned, message] : cases) {
    EXPECT_EQ(SimpleDownloader::UVRFileUrl(url, "md5", 7), versioned);
    EXPECT_TRUE(!message || game.console.Has(message)) << message;
  }
}
