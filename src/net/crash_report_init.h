// Starts the crash reporter with the game's options, once, when the application starts. Whatever goes wrong with it,
// the game goes on.
#pragma once

#include <string>

#include "engine/scene/component.h"

namespace net {

class CrashReportInit {
 public:
  static void Init();
  // Of the service, with the project's public key; to be set before.
  static std::string& Address();

  class Runner : public engine::Component {
   public:
    static constexpr int MaxAttempts = 3;
    void OnStart() override;

   private:
    static void EnsurePlatformServicesMinimal();
    static engine::Routine Start();
  };

 private:
  bool _initialized = false;
  std::string _address;
};

}  // namespace net
