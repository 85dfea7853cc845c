// The platform for scripts: what it is, its resolution and frame rate, and properties of engine types by name, for
// scripts that are newer than this program.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "lua/any.h"

namespace core {

class PlatformUtils {
 public:
  static const char* GetPlatform() { return "android"; }
  static void SetResolution(int width, int height);
  static void SetResolution(int width, int height, bool fullscreen);
  static void SetFPS(int fps);
  static float GetPixelRatio() { return 1; }
  static void SetPixelRatio(float /*ratio*/) {}
  static bool IsMobileBrowser() { return false; }
  static bool HasMicrophonePermission();

  // One of "GetSystemInfo" (a fact about the device), "GetPropertyValue" and "SetPropertyValue" (`taskParam` is
  // "Type|property"), "GetInstancePropertyValue" and "SetInstancePropertyValue" (a property of `taskObj`). The value as
  // text; where a table is given to a getter, its entry "res" takes the value itself. None for any other task.
  static std::optional<std::string> ProcTask(std::string_view taskName,
                                             const std::optional<std::string>& taskParam = {},
                                             const lua::Any& taskObj = {}, const lua::Any& taskParamObj = {});

  // Throw std::invalid_argument when type or property are unknown, the object is missing or the value doesn't fit.
  // Types are QualitySettings, Screen and Time; objects are components, with the fields that content can set.
  static lua::Any GetPropertyValue(std::string_view typeName, std::string_view propertyName);
  static void SetPropertyValue(std::string_view typeName, std::string_view propertyName, const lua::Any& value);
  static lua::Any GetInstancePropertyValue(const lua::Any& obj, std::string_view propertyName);
  static void SetInstancePropertyValue(const lua::Any& obj, std::string_view propertyName, const lua::Any& value);

  // For the hosts of other platforms.
  static void SetDataCDN(std::string_view /*path*/) {}
  static void ReportGameStart() {}
  static void ReportGameSceneError(int /*sceneId*/, int /*errorType*/, std::string_view /*errStr*/,
                                   std::string_view /*extJsonStr*/) {}
};

}  // namespace core
