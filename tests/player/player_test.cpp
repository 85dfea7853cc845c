// Runs the headless player as a person does.
#include <gtest/gtest.h>
#include <sys/wait.h>

#include <array>
#include <cstdio>

#include "engine/file_io.h"
#include "support/game_fixture.h"

namespace {

struct Outcome {
  int exitCode;
  std::string output;
};

Outcome Execute(const std::string& program, const std::string& arguments) {
  std::FILE* pipe = ::popen((program + " " + arguments + " 2>&1").c_str(), "r");
  Outcome outcome;
  std::array<char, 4096> part;
  while (const size_t got = std::fread(part.data(), 1, part.size(), pipe)) outcome.output.append(part.data(), got);
  outcome.exitCode = WEXITSTATUS(::pclose(pipe));
  return outcome;
}

class PlayerProgram : public testing::Test {
 protected:
  TemporaryFolder folder;
  const std::string data = " --data " + (folder.path / "data").string();
  const std::string game = (folder.path / "game").string();

  Outcome Play(const std::string& arguments) { return Execute(PLAYER, arguments + data); }
  void Launcher(const std::string& script) {
    std::filesystem::create_directories(game + "/game");
    ASSERT_TRUE(engine::ReplaceFile(game + "/game/launcher.lua", script));
  }
};

TEST_F(PlayerProgram, PlaysTheSampleToItsEnd) {
  const std::string sample = std::string(SOURCE_FOLDER) + "/sample --frames 600";
  const auto played = Play(sample);
  EXPECT_EQ(played.exitCode, 0);
  EXPECT_NE(played.output.find("The race of 2027/05/01 14:30:00\n1. Velvet "), std::string::npos) << played.output;

  // The same out of scrambled bundles, which can't be read without the key.
  const std::string key = (folder.path / "key").string();
  std::string bytes(260, '\0');
  for (int i = 0; i < 256; ++i) bytes[size_t(i)] = char(i * 5 + 1);
  ASSERT_TRUE(engine::ReplaceFile(key, bytes));
  EXPECT_EQ(Play(sample + " --key " + key).output, played.output);
}

TEST_F(PlayerProgram, AScriptErrorEndsItWithAMessage) {
  const std::tuple<const char*, const char*> cases[] = {
      {"error('no luck')", "game/launcher:1: no luck"},
      {"return {start = function( end}", "game/launcher:1: "},
      {"return {}", "\"start\""},
      {"return {start = function() Frame.Update:Add(function()\n error('later') end) end}", "game/launcher:2: later"},
  };
  for (const auto& [script, message] : cases) {
    Launcher(script);
    const auto played = Play(game);  // without an end of its own
    EXPECT_EQ(played.exitCode, 1) << script;
    EXPECT_NE(played.output.find(message), std::string::npos) << played.output;
  }
}

TEST_F(PlayerProgram, GoesOnWhenAScriptClosesTheScripts) {
  Launcher("return {start = function() Frame.Update:Add(function() LuaScriptMgr.Instance:Close() print('closed') end) end}");
  const auto played = Play(game + " --frames 9");
  EXPECT_EQ(played.exitCode, 0) << played.output;
  EXPECT_NE(played.output.find("closed"), std::string::npos);
}

TEST_F(PlayerProgram, WrongArgumentsAreExplained) {
  for (const char* arguments : {"", "/nowhere/at/all", "sample --frames many", "sample --what", "sample --key /dev/null"}) {
    const auto played = Play(arguments);
    EXPECT_EQ(played.exitCode, 2) << arguments;
    EXPECT_FALSE(played.output.empty());
  }
}

}  // namespace
