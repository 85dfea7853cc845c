// A whole game in one line: a player whose clock stands at 0, folders of its own, and a record of what the console
// said. A test builds, steps with `Frames` or `RunFor`, and expects.
#pragma once

#include <atomic>
#include <chrono>
#include <filesystem>
#include <functional>
#include <mutex>
#include <string>
#include <thread>
#include <unistd.h>
#include <vector>

#include "engine/console.h"
#include "engine/player.h"

// Gone with all inside it at the end.
class TemporaryFolder {
 public:
  TemporaryFolder() : path(std::filesystem::temp_directory_path() / Name()) { std::filesystem::create_directories(path); }
  ~TemporaryFolder() {
    std::error_code ignored;
    std::filesystem::remove_all(path, ignored);
  }
  TemporaryFolder(const TemporaryFolder&) = delete;
  TemporaryFolder& operator=(const TemporaryFolder&) = delete;

  const std::filesystem::path path;

 private:
  static std::string Name() {
    static std::atomic<int> serial{0};
    return "game_" + std::to_string(::getpid()) + "_" + std::to_string(++serial);
  }
};

// Takes the place of the standard streams while it lives. Threads may print while a test reads.
class ConsoleRecorder {
 public:
  struct Line {
    engine::LogType type;
    std::string text;
    friend bool operator==(const Line&, const Line&) = default;
  };

  ConsoleRecorder() {
    engine::Console::received.Clear();
    engine::Console::SetOutput([this](engine::LogType type, std::string_view text) {
      std::lock_guard lock(_lock);
      _lines.push_back({type, std::string(text)});
    });
  }
  ~ConsoleRecorder() {
    engine::Console::SetOutput({});
    engine::Console::received.Clear();
  }
  ConsoleRecorder(const ConsoleRecorder&) = delete;
  ConsoleRecorder& operator=(const ConsoleRecorder&) = delete;

  std::vector<Line> Lines() const {
    std::lock_guard lock(_lock);
    return _lines;
  }
  // How many lines hold the text.
  int Count(std::string_view part) const {
    int count = 0;
    for (const Line& line : Lines()) count += line.text.find(part) != std::string::npos;
    return count;
  }
  bool Has(std::string_view part) const { return Count(part) > 0; }
  // Errors, failed assertions and exceptions: most tests expect none.
  std::vector<std::string> Errors() const {
    std::vector<std::string> errors;
    for (const Line& line : Lines())
      if (line.type != engine::LogType::Log && line.type != engine::LogType::Warning) errors.push_back(line.text);
    return errors;
  }
  void Clear() {
    std::lock_guard lock(_lock);
    _lines.clear();
  }

 private:
  mutable std::mutex _lock;
  std::vector<Line> _lines;
};

class GameFixture {
 public:
  static constexpr float FrameTime = 1.0f / 60;

  GameFixture() {
    player.clock.SetUtcMicroseconds(0);
    player.clock.utcOffsetMinutes = 0;
  }

  TemporaryFolder folder;
  ConsoleRecorder console;
  engine::Player player{{.persistentPath = Folder("persistent"), .packagePath = Folder("package")}};

  void Frames(int count, float seconds = FrameTime) {
    while (count-- > 0) player.Frame(seconds);
  }
  // In frames of the usual length; the last one may be shorter.
  void RunFor(double seconds) {
    for (; seconds > FrameTime; seconds -= FrameTime) player.Frame(FrameTime);
    player.Frame(float(seconds));
  }
  // False when the limit, in seconds of the game's clock, passed first.
  bool Until(const std::function<bool()>& condition, double limit = 10) {
    const double end = player.clock.UnscaledTime() + limit;
    while (!condition()) {
      if (player.clock.UnscaledTime() >= end) return false;
      player.Frame(FrameTime);
    }
    return true;
  }
  // For work of threads, sockets and other processes, which the game's clock can't hurry: frames pass in real time.
  bool UntilReal(const std::function<bool()>& condition, double limit = 10) {
    using Seconds = std::chrono::duration<double>;
    using Clock = std::chrono::steady_clock;
    const auto start = Clock::now();
    for (auto last = start; !condition();) {
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
      const auto now = Clock::now();
      if (Seconds(now - start).count() > limit) return false;
      player.Frame(float(Seconds(now - std::exchange(last, now)).count()));
    }
    return true;
  }

 private:
  std::filesystem::path Folder(const char* name) {
    std::filesystem::create_directories(folder.path / name);
    return folder.path / name;
  }
};
