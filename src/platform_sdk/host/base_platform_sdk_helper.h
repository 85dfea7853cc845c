// Calls to the application around the game, by name. Everybody else goes through `BaseNativeProxy`. Main thread only.
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "engine/callback.h"
#include "engine/host/host.h"

namespace platform_sdk {

class BasePlatformSDKHelper {
 public:
  // The activity, kept once it could be had; null until then.
  static engine::HostObject* java();

  // What the activity's method answers, or raises; nothing without an activity.
  static engine::HostValue PCallByArgs(std::string_view name, const engine::HostArguments& args);
  // The same for the methods of its managers.
  static std::string PCallByJson(const std::string& methodName, const std::string& argsJson);

  // Hands over the texts of the dialogs that the application shows by itself.
  static void InitConfig();

  static std::string GetPCallByArgsInfo(std::string_view name, const engine::HostArguments& args);

  // Gives a text of the boot by its key.
  static engine::Callback<std::string(std::string_view key)>& bootText();

 private:
  std::shared_ptr<engine::HostObject> _java;
  bool _hasComplained = false;
  engine::Callback<std::string(std::string_view key)> _bootText;
};

}  // namespace platform_sdk
