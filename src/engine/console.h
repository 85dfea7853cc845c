// The player's console: what components, scripts and the engine print. One line per message goes to standard output
// (standard error from warnings up); `received` hears the messages of the main thread.
#pragma once

#include <exception>
#include <functional>
#include <string>
#include <string_view>
#include <type_traits>

#include "engine/callback.h"

namespace engine {

enum class LogType { Error = 0, Assert = 1, Warning = 2, Log = 3, Exception = 4 };

class Console {
 public:
  static void Log(std::string_view text) { Print(LogType::Log, text); }
  static void Warning(std::string_view text) { Print(LogType::Warning, text); }
  static void Error(std::string_view text) { Print(LogType::Error, text); }
  static void Exception(std::string_view text, std::string_view stack = {}) { Print(LogType::Exception, text, stack); }
  static void Print(LogType type, std::string_view text, std::string_view stack = {});

  // Runs a call that leaves the engine: a hook, a posted call. What it throws becomes an exception line, so that one
  // fault doesn't cost all others their frame.
  template <class F>
  static void Guard(F&& call) {
    try {
      call();
    } catch (const std::exception& error) {
      Exception(error.what());
    }
  }

  template <class... A>
  static void GuardEach(const CallbackList<void(A...)>& list, std::type_identity_t<A>... arguments) {
    if (const auto calls = list.Snapshot())
      for (const auto& call : *calls) Guard([&] { call(arguments...); });
  }

  // Text, stack trace, type; called on the main thread only. What a listener prints is written, but not told again.
  static CallbackList<void(const std::string&, const std::string&, LogType)> received;

  // Where lines go instead of the standard streams; any thread may call it. Empty = the standard streams.
  static void SetOutput(std::function<void(LogType, std::string_view)> output);
  // The thread that calls this is the main thread from now on; the player calls it when it is made.
  static void ClaimMainThread();
  static bool IsMainThread();
};

}  // namespace engine
