// The device around the game, as plain settings: facts by name, and what the user permits.
#pragma once

#include <map>
#include <set>
#include <string>

#include "engine/callback.h"

namespace engine {

struct Device {
  std::map<std::string, std::string, std::less<>> facts{
      {"deviceModel", "Headless"},       {"deviceName", "player"},  {"operatingSystem", "Linux"},
      {"processorType", "generic"},      {"processorCount", "1"},   {"systemMemorySize", "4096"},
      {"graphicsDeviceName", "none"},    {"graphicsMemorySize", "0"}, {"graphicsDeviceVersion", "none"},
      {"graphicsDeviceType", "Null"},    {"deviceUniqueIdentifier", "player"}};

  std::set<std::string, std::less<>> permissions;  // granted, by the platform's names
  bool userAgrees = true;                          // to requests to come

  // The user's answer comes in the next frame; a permission once granted needs no further question.
  void RequestPermission(std::string permission, Callback<void(bool)> answer);
};

}  // namespace engine
