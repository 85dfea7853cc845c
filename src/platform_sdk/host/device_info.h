// What the reports, the hot update and the scripts know of the device. `NativeProxy` and `DevProperty` keep it up to
// date; scripts may write what they can read.
#pragma once

#include <cstdint>
#include <string>

namespace platform_sdk {

class DeviceInfo {
 public:
  static DeviceInfo& Instance();
  DeviceInfo();

  static void Init();
  // The kind of network at this moment: "WIFI", "3G" or "NONE".
  static std::string GetNetWorkType();
  // Keeps the application's number for the network as its name in `nm`.
  static void SetNetWorkType(int32_t type);
  static std::string GetOSName() { return "android"; }
  static float GetBattery();  // percent
  static bool IsBatteryCharge();

  std::string device_id_engine, device_id;
  std::string os, os_version;
  std::string os_name = "windows";  // until `Init`
  std::string device, device_name, device_type;
  std::string screen;       // "1080*2400"
  std::string mno;          // the carrier
  std::string nm = "WIFI";  // the network, as the application told last
  std::string processInfo;
  float Battery = 100;      // where the device knows no level
  std::string WifiName = "unknown";
  int32_t WifiStrength = 0, WifiSpeed = 0;
  std::string pkg;
  std::string ip;
};

}  // namespace platform_sdk
