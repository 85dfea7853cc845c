// Where files lie: the persistent store (writable, downloads and updates) and the application package (read-only). A
// file in the store hides the shipped one of the same name; that is how updates replace what was installed.
#pragma once

#include <string>
#include <string_view>

#include "engine/callback.h"
#include "engine/file_io.h"  // IsSafeRelativePath

namespace core {

class PathUtils {
 public:
  static constexpr std::string_view PDUPROOT_NAME = "updatePackage";
  static constexpr std::string_view PDRESROOT_NAME = "res";

  // No slash at the end.
  static std::string root();
  static std::string upRoot();
  static std::string resRoot();

  // With a slash at the end.
  static std::string SABasePath();
  static std::string PDBasePath();

  static std::string GetSAResRealFilePath(std::string_view filePath);
  static std::string GetPDResRealFilePath(std::string_view filePath);
  // The two below take the persistent file when it exists, else the packaged one, which is not tested.
  static std::string GetAutoResRealFilePath(std::string_view filePath);
  static std::string GetRealFilePath(std::string_view filePath);

  // The same as the loaders take them.
  static std::string_view URISAPrefix() { return ""; }
  static std::string_view URIPDPrefix() { return "file://"; }
  static std::string GetResURIAtSA(std::string_view realFilePath);
  static std::string GetResURIAtPD(std::string_view realFilePath);
  static std::string URISABasePath();
  static std::string URIPDBasePath();
  static std::string GetSAResURI(std::string_view filePath);
  static std::string GetPDResURI(std::string_view filePath);
  static std::string GetAutoResURI(std::string_view filePath);
  static std::string TranFilePathForLoader_AtPackagePath(std::string_view path);
  static std::string TranFilePathForLoader_AtPersistentPath(std::string_view path);
  static std::string ToABResFilePathForLoader(std::string_view filePath);

  // "UI/Box" and "ui/box": for telling somebody who missed one what there is.
  static bool IsSameButForCapitals(std::string_view path, std::string_view other);

  // "Assets/Resources/UI/x.ab" -> "UI/x".
  static std::string ToResFilePathForResources(std::string_view filePath);

  // The update address of the URL list, which the update layer hands in here.
  static std::string GetUpdateUrl();
  static engine::Callback<std::string()>& updateUrlSource();
};

}  // namespace core
