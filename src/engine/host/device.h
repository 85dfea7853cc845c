// The device around the game, `Part<Device>()`, as plain settings: facts, and what the user permits.
#pragma once

#include <functional>
#include <map>
#include <set>
#include <string>
#include <vector>

#include "engine/callback.h"
#include "engine/host/host.h"

namespace engine {

enum class Reachability { None, CarrierData, LocalArea };

struct NetworkAddress {
  bool isV6;
  std::string text;
};
// Of all interfaces, in the system's order.
std::vector<NetworkAddress> SystemNetworkAddresses();

struct Device {
  std::map<std::string, std::string, std::less<>> facts{
      {"deviceModel", "Headless"},       {"deviceName", "player"},  {"operatingSystem", "Linux"},
      {"processorType", "generic"},      {"processorCount", "1"},   {"systemMemorySize", "4096"},
      {"graphicsDeviceName", "none"},    {"graphicsMemorySize", "0"}, {"graphicsDeviceVersion", "none"},
      {"graphicsDeviceType", "Null"},    {"deviceUniqueIdentifier", "player"},
      {"operatingSystemFamily", "Linux"}, {"deviceType", "Handheld"}};

  std::string applicationId = "com.player.game";
  Reachability reachability = Reachability::LocalArea;
  float batteryLevel = -1;  // from 0 to 1; -1 = it has none
  bool isCharging = false;
  bool supportsAstc = false;  // textures that stay compressed in the graphics memory
  // Asked each time: networks come and go.
  std::function<std::vector<NetworkAddress>()> networkAddresses = SystemNetworkAddresses;

  std::vector<std::string> openedPages;  // what the player's browser was asked for, the newest last

  std::unique_ptr<Host> host;  // null where no application is around the game

  std::string clipboard;
  int vibrations = 0;               // so far
  std::vector<std::string> movies;  // files that were played over the whole screen

  std::set<std::string, std::less<>> permissions;  // granted, by the platform's names
  bool userAgrees = true;                          // to requests to come

  // The user's answer comes in the next frame; a permission once granted needs no further question.
  void RequestPermission(std::string permission, Callback<void(bool)> answer);
};

}  // namespace engine
