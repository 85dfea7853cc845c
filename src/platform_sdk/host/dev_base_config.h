// Two switches of the running game: the screen stays on, and whether the application around the game is downloading a
// new version of itself, for which start and hot update wait.
#pragma once

#include "engine/host/screen.h"
#include "engine/parts.h"

namespace platform_sdk {

class DevBaseConfig {
 public:
  static void SetScreenNeverSleep() { engine::Part<engine::Screen>().sleepTimeout = engine::Screen::NeverSleep; }
  static bool GetIsDowningApk() { return engine::Part<DevBaseConfig>()._isDownloadingApk; }
  static void SetIsDowningApk(bool isDownloading) { engine::Part<DevBaseConfig>()._isDownloadingApk = isDownloading; }

 private:
  bool _isDownloadingApk = false;
};

}  // namespace platform_sdk
