// The steps with which the start keeps the persistent store in agreement with the installed application and the content
// server. Each is a routine of the boot driver that ends when it has succeeded: what fails is tried again, with the
// user's help if need be.
#pragma once

#include <optional>
#include <string>

#include "engine/callback.h"
#include "engine/scene/routine.h"

namespace update {

class DriverFiles {
 public:
  engine::Callback<void(float percent)> setProgress;
  engine::Callback<void()> reloadBackground;  // the picture behind the start has changed
  bool isLoadDll = false;                     // game code comes out of a bundle

  // What the content server tells each version of the application.
  engine::Routine DownloadConfig(std::string& config);
  // Whether this application is of another release than the store. Needs `DriverConfig::Instance().urlListContent`.
  engine::Routine CheckAndHandleClearPDRes();
  // After a new release: keeps of the downloaded boot files those that are newer than the packaged ones.
  engine::Routine HandleExtractDriverVerFile();
  engine::Routine DownloadDriverVersionFile();
  engine::Routine UpdateDriverReses(float baseProg, float updateProg);
  // Whether there is code to load, beside what is built in: a release may bring some, and the next one none.
  bool IsCodeWanted() const;
  // The files without which nothing runs must be the server's.
  engine::Routine VerifyCritFiles();

 private:
  engine::Routine UpdateUntilGood(std::string filePath, engine::Callback<void(float)> onProgress);
  engine::Routine VerifyFileVersion(std::string filePath);
  engine::Routine ExtractFileToPD(std::string filePath);
  engine::Routine Read(std::string filePath, bool isFindInPersistentDataPath, std::optional<std::string>& bytes);
};

}  // namespace update
