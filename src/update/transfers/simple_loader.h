// Reads one file of the application package or the persistent store, as a routine. The callback gets what was loaded,
// or nothing, once, and takes what it needs before it returns.
//
//   const SimpleLoader::OnLoadFinished take = [&](const Loaded& loaded) { text = SimpleLoader::GetText(loaded); };
//   auto load = SimpleLoader::Load("UrlList_Android.txt", take);
//   co_await std::move(load);
#pragma once

#include <optional>
#include <string>

#include "engine/callback.h"
#include "engine/scene/object.h"
#include "engine/scene/routine.h"

namespace update {

// A bundle's main asset, or a file's bytes.
struct Loaded {
  engine::Object* object = nullptr;
  const std::string* data = nullptr;

  explicit operator bool() const { return object || data; }
  std::string ToString() const;  // its type, for the log
};

class SimpleLoader {
 public:
  using OnLoadFinished = engine::Callback<void(const Loaded&)>;
  using OnProgress = engine::Callback<void(float)>;

  // With `isFindInPersistentDataPath` the persistent store goes before the package. Paths that end in ".ab" are
  // bundles.
  static engine::Routine Load(std::string filePath, OnLoadFinished onLoadFinished, OnProgress onProgress = {},
                              bool isFindInPersistentDataPath = false);
  static engine::Routine ABMALoad(std::string filePath, OnLoadFinished onLoadFinished, OnProgress onProgress = {},
                                  bool isFindInPersistentDataPath = false);
  // The file as it is, bundles too.
  static engine::Routine LoadBytes(std::string filePath, OnLoadFinished onLoadFinished, OnProgress onProgress = {},
                                   bool isFindInPersistentDataPath = false) {
    return LoadUWRData(std::move(filePath), Bytes, std::move(onLoadFinished), std::move(onProgress),
                       isFindInPersistentDataPath);
  }
  // Or what is made of it, which then belongs to the callee.
  enum Kind : int32_t { Text = 1, Bytes = 2, Texture = 3, Bundle = 4 };
  static engine::Routine LoadUWRData(std::string filePath, Kind wdType, OnLoadFinished onLoadFinished,
                                     OnProgress onProgress = {}, bool isFindInPersistentDataPath = false);

  // None, and an error in the log, for what has no bytes.
  static std::optional<std::string> GetBytes(const Loaded& loaded);
  static std::optional<std::string> GetText(const Loaded& loaded);  // without its byte-order mark
  static void DestroyTextAsset(const Loaded& loaded);
};

}  // namespace update
