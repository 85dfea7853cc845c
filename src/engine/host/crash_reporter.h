// Stand-in for a published client that reports crashes and error events: it keeps the options with which it was
// started, and sends nothing. Part of the player.
#pragma once

#include <optional>
#include <stdexcept>
#include <string>

#include "engine/console.h"

namespace engine {

struct CrashReporter {
  struct Options {
    std::string address;  // of the service, with the project's public key
    bool enabled = true, debug = false;
    LogType diagnosticLevel = LogType::Log;
    bool attachStacktrace = true;
    float sampleRate = 1, tracesSampleRate = 0;
    bool sendDefaultPii = false, captureLogErrorEvents = true, captureInEditor = false;
  };
  struct PlatformInformation {
    std::string name = "unknown";
  };

  // Throws std::logic_error as long as the platform isn't ready for it.
  void Init(Options with) {
    Platform();
    if (notReady > 0 && notReady--) throw std::logic_error("the platform is not ready");
    options = std::move(with);
  }
  // Throws std::logic_error when there is none.
  const PlatformInformation& Platform() const {
    if (!platform) throw std::logic_error("no platform information");
    return *platform;
  }

  std::optional<PlatformInformation> platform;
  std::optional<Options> options;  // once started
  int notReady = 0;                // so many starts fail
};

}  // namespace engine
