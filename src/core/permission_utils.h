// Asks whether the user permits what the platform guards: microphone, camera, storage.
#pragma once

#include <string>
#include <string_view>

#include "engine/console.h"
#include "engine/host/device.h"
#include "engine/parts.h"

namespace core {

class PermissionUtils {
 public:
  static bool HasUserPermission(std::string_view permission) {
    return engine::Part<engine::Device>().permissions.contains(permission);
  }
  // The callback comes later, with the user's answer.
  static void RequestUserPermission(std::string permission, engine::Callback<void(bool)> cb) {
    engine::Part<engine::Device>().RequestPermission(permission, [permission, cb](bool granted) {
      engine::Console::Log((granted ? "权限已授予: " : "权限被拒绝: ") + permission);
      cb(granted);
    });
  }
};

}  // namespace core
