// The logging facade of the game layer and of the scripts. It forwards to `BaseLogger` and keeps an entry out of the
// log file that equals one of the last ten distinct ones.
#pragma once

#include "core/base_logger.h"

namespace core {

class GameLogger {
 public:
  static constexpr int32_t MAX_CACHE_QUEUE_NUM = 10;

  template <class... A>
  [[gnu::always_inline]] static void Debug(const LogText& message, const A&... argv) {
    if (IsEnabled(LogLevel::DEBUG)) BaseLogger::Debug(message, argv...);
  }
  template <class... A>
  [[gnu::always_inline]] static void Info(const LogText& message, const A&... argv) {
    if (IsEnabled(LogLevel::INFO)) BaseLogger::Info(message, argv...);
  }
  template <class... A>
  [[gnu::always_inline]] static void Warning(const LogText& message, const A&... argv) {
    if (IsEnabled(LogLevel::WARNING)) BaseLogger::Warning(message, argv...);
  }
  template <class... A>
  [[gnu::always_inline]] static void Error(const LogText& message, const A&... argv) {
    if (IsEnabled(LogLevel::ERROR)) BaseLogger::Error(message, argv...);
  }
  template <class... A>
  [[gnu::always_inline]] static void Critical(const LogText& message, const A&... argv) {
    if (IsEnabled(LogLevel::CRITICAL)) BaseLogger::Critical(message, argv...);
  }
  // The message is usually the exception itself.
  template <class... A>
  [[gnu::always_inline]] static void Except(const LogText& message, const A&... argv) {
    if (IsEnabled(LogLevel::EXCEPT)) BaseLogger::Except(message, argv...);
  }
  // Errors of the game-server connection, which count as warnings.
  template <class... A>
  [[gnu::always_inline]] static void SNError(const LogText& message, const A&... argv) {
    if (IsEnabled(LogLevel::WARNING)) BaseLogger::Warning(message, argv...);
  }
  template <class... A>
  [[gnu::always_inline]] static void Assert(bool comparison, const LogText& message = nullptr, const A&... argv) {
    if (!comparison && IsEnabled(LogLevel::ERROR)) BaseLogger::Assert(false, message, argv...);
  }
  template <class... A>
  [[gnu::always_inline]] static void LogWrite(const LogText& message, const A&... argv) {
    InstallFilterOnce();
    BaseLogger::LogWrite(message, argv...);
  }

  template <class... A>
  static void InfoNoStack(const LogText& message, const A&... argv) {
    const BaseLogger::NoStack noStack;
    Info(message, argv...);
  }
  template <class... A>
  static void WarningNoStack(const LogText& message, const A&... argv) {
    const BaseLogger::NoStack noStack;
    Warning(message, argv...);
  }
  // A debug entry when the comparison is false.
  template <class... A>
  static void Test(bool comparison, const LogText& message = nullptr, const A&... argv) {
    if (!comparison && IsEnabled(LogLevel::DEBUG)) TestEntry(message, ToFormatValues(argv...));
  }
  template <class Range>
  static void ArrayDebug(const Range& values, std::source_location where = std::source_location::current()) {
    if (!IsEnabled(LogLevel::DEBUG)) return;
    std::string text = "Array: ";
    bool first = true;
    for (const auto& value : values) {
      if (!std::exchange(first, false)) text += ", ";
      FormatValue(value).AppendTo(text);
    }
    BaseLogger::Debug(LogText(text, where));
  }

  static void Release() { BaseLogger::Release(); }
  static void RegisterLogMsgCallBack(LogMsgCallback callback) {
    BaseLogger::RegisterLogMsgCallBack(std::move(callback));
  }
  static void UnRegisterLogMsgCallBack(const LogMsgCallback& callback) {
    BaseLogger::UnRegisterLogMsgCallBack(callback);
  }
  static std::optional<std::string> GetLogFilePath() { return BaseLogger::GetLogFilePath(); }
  static std::optional<std::vector<std::string>> GetLogFilePaths() { return BaseLogger::GetLogFilePaths(); }
  static bool GetShowStackState() { return BaseLogger::GetShowStackState(); }
  static void SetShowStackState(bool show) { BaseLogger::SetShowStackState(show); }
  static bool GetWriteState() { return BaseLogger::GetWriteState(); }
  static void SetWriteState(bool write) { BaseLogger::SetWriteState(write); }

  static void SetLogLevels(uint32_t levels) { BaseLogger::currentLogLevels = int32_t(levels); }
  // Turns the filter against repeated entries on or off.
  static void SetFilterState(bool on);
  // The filter: true when the text is among the last ten distinct ones.
  static bool HashString(const std::string& entry);

 private:
  static bool IsEnabled(LogLevel level) {
    if (!BaseLogger::IsEnabled(level)) return false;
    InstallFilterOnce();
    return true;
  }
  static void InstallFilterOnce() {
    const int session = BaseLogger::Session();
    if (_filtered.load(std::memory_order_relaxed) != session && _filtered.exchange(session) != session)
      SetFilterState(true);
  }
  static void TestEntry(const LogText& message, FormatValues argv);

  inline static std::atomic<int> _filtered{0};  // the logger's session whose filter has been set
};

}  // namespace core
