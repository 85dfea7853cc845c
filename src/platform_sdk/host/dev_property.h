// Brings the device's changing facts up to date, from the application around the game and from the system.
#pragma once

#include <cstdint>
#include <string>

namespace platform_sdk {

class DevProperty {
 public:
  // An answer that makes no sense leaves its facts as they were.
  static void UpdateDeviceInfo();
  // The last address of the device: 1 an IPv4 one that isn't loopback, 2 an IPv6 one. "127.0.0.1" when there is none.
  static std::string GetIPAddress(int32_t type);
};

}  // namespace platform_sdk
