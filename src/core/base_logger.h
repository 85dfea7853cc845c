// The levelled logger under every other part of the system: one line an entry, to the log file and to the console.
// Game code and scripts come through `GameLogger`; this is for what lies beneath (files, boot, routine hosts). Any
// thread may log. The first entry starts the log file, below the player's persistent folder.
#pragma once

#include <atomic>
#include <cstdint>
#include <optional>
#include <source_location>
#include <string>
#include <string_view>
#include <vector>

#include "core/format.h"
#include "engine/callback.h"
#include "engine/console.h"

namespace core {

enum class LogLevel : int32_t { NONE = 0, DEBUG = 1, INFO = 2, WARNING = 4, ERROR = 8, EXCEPT = 16, CRITICAL = 32 };

// Any value that can be formatted, and the place in the code where it was handed over. Every logging call takes its
// message as one, which is how the entry knows its caller.
class LogText {
 public:
  template <class T> requires std::constructible_from<FormatValue, const T&>
  LogText(const T& message, std::source_location where = std::source_location::current())
      : value(message), where(where) {}

  FormatValue value;
  std::source_location where;
};

using FilterMsgCallback = engine::Callback<bool(const std::string&)>;  // true = suppress the entry
using LogMsgCallback = engine::Callback<void(const std::string&, LogLevel)>;

class BaseLogger {
 public:
  static constexpr std::string_view LOGGER_PREFIX = "[`Logger`]";
  inline static std::atomic<int32_t> currentLogLevels{63};

  static bool IsEnabled(LogLevel level) { return currentLogLevels.load(std::memory_order_relaxed) & int32_t(level); }

  // A message and its format arguments, or one list of arguments. Always inlined, so that the stack text of an entry
  // begins at the code that asked for it.
  template <class... A>
  [[gnu::always_inline]] static void Debug(const LogText& message, const A&... argv) {
    if (IsEnabled(LogLevel::DEBUG)) Entry(LogLevel::DEBUG, message, ToFormatValues(argv...));
  }
  template <class... A>
  [[gnu::always_inline]] static void Info(const LogText& message, const A&... argv) {
    if (IsEnabled(LogLevel::INFO)) Entry(LogLevel::INFO, message, ToFormatValues(argv...));
  }
  template <class... A>
  [[gnu::always_inline]] static void Warning(const LogText& message, const A&... argv) {
    if (IsEnabled(LogLevel::WARNING)) Entry(LogLevel::WARNING, message, ToFormatValues(argv...));
  }
  template <class... A>
  [[gnu::always_inline]] static void Error(const LogText& message, const A&... argv) {
    if (IsEnabled(LogLevel::ERROR)) Entry(LogLevel::ERROR, message, ToFormatValues(argv...));
  }
  template <class... A>
  [[gnu::always_inline]] static void Except(const LogText& message, const A&... argv) {
    if (IsEnabled(LogLevel::EXCEPT)) Entry(LogLevel::EXCEPT, message, ToFormatValues(argv...));
  }
  template <class... A>
  [[gnu::always_inline]] static void Critical(const LogText& message, const A&... argv) {
    if (IsEnabled(LogLevel::CRITICAL)) Entry(LogLevel::CRITICAL, message, ToFormatValues(argv...));
  }
  // A written record: whatever the levels are, and into the file only.
  template <class... A>
  [[gnu::always_inline]] static void LogWrite(const LogText& message, const A&... argv) {
    Entry(LogLevel::NONE, message, ToFormatValues(argv...));
  }
  // Logs an error when the comparison is false; the caller goes on.
  template <class... A>
  [[gnu::always_inline]] static void Assert(bool comparison, const LogText& message = nullptr, const A&... argv) {
    if (!comparison && IsEnabled(LogLevel::ERROR)) AssertEntry(message, ToFormatValues(argv...));
  }

  // The message as it stands when there are no arguments; the failure's text when it can't be formatted.
  static std::string LoggerStringFormat(const FormatValue& message, FormatValues argv);
  // The way of every finished entry: callbacks, filter, file, console.
  static void Log(const std::string& entry, LogLevel level, bool echo);

  static bool GetShowStackState();
  static void SetShowStackState(bool show);
  static bool GetWriteState();
  static void SetWriteState(bool write);

  static void SetFilterMsgCallback(FilterMsgCallback filter);
  // Called for every entry on the thread that logs; what a callback logs is written but not called back.
  static void RegisterLogMsgCallBack(LogMsgCallback callback);
  static void UnRegisterLogMsgCallBack(const LogMsgCallback& callback);

  static std::optional<std::string> GetLogFilePath();
  static std::optional<std::vector<std::string>> GetLogFilePaths();

  // The first entry does this by itself. Without a player there is no folder to write to: entries then go to the
  // callbacks and the console, and the file starts with the first entry after the player.
  static void Init();
  // Main thread. Ends logging for as long as this player lives.
  static void Release();

  // Main thread. From now on levels, settings and outputs go back to their beginnings when the player ends. What
  // registers, sets or logs on the main thread does this by itself.
  static void EndWithPlayer();

  static void ProcessExceptionReport(const std::string& text, const std::string& stack, engine::LogType type);

  // "Class.Method(): " of the calling code, and its call stack, a line a frame.
  static std::string GetStackInfo(std::source_location where = std::source_location::current());
  static std::string GetStacksInfo(std::source_location where = std::source_location::current());

  // While one lives, entries of this thread come without caller and stack.
  class NoStack {
   public:
    NoStack();
    ~NoStack();
    NoStack(const NoStack&) = delete;
  };

  // Counts the players that have logged: settings and outputs end with each.
  static int Session() { return _session.load(std::memory_order_relaxed); }

 private:
  struct Ending;
  inline static std::atomic<int> _session{1};
  class LogWriter;
  struct State;
  static State& GetState();

  static void Entry(LogLevel level, const LogText& message, FormatValues argv);
  static void AssertEntry(const LogText& message, FormatValues argv);
  static void MakeEntry(LogLevel level, const LogText& message, FormatValues argv, const void* caller);
  static bool IsStackShown();
  static void Hook();
};

}  // namespace core
