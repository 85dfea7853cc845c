#include "engine/file_io.h"

#include "support/game_fixture.h"

using namespace engine;

TEST(FileIo, ReplacesAndAppends) {
  const TemporaryFolder folder;
  const auto path = folder.path / "a";
  EXPECT_TRUE(AppendFile(path, "old"));
  EXPECT_TRUE(AppendFile(path, "er"));
  EXPECT_EQ(ReadFile(path), "older");
  EXPECT_TRUE(ReplaceFile(path, "new"));
  EXPECT_EQ(ReadFile(path), "new");
  std::string error;
  EXPECT_FALSE(ReplaceFile(folder.path / "none/a", "", &error));
  EXPECT_FALSE(error.empty());
  EXPECT_EQ(ReadFile(folder.path / "none"), std::nullopt);
}

TEST(FileIo, TellsPathsThatLeaveTheirFolder) {
  for (const char* path : {"a", "a/b.txt", "...", "a..b/.c", "日本/語", "a b"}) EXPECT_TRUE(IsSafeRelativePath(path)) << path;
  for (const std::string_view path : {"", "/", "/a", "a/", "a//b", "..", "a/../b", "./a", "a/.", "a\\b", "a\nb", "a\x7F"})
    EXPECT_FALSE(IsSafeRelativePath(path)) << path;
  EXPECT_FALSE(IsSafeRelativePath(std::string_view("a\0b", 3)));
}
