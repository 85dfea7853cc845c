// Brings the game's resources in step with the server's version list before the scripts start: first the update
// packages, each fetched whole, checked and unpacked, then every single file that is still missing or out of date,
// three at a time. What fails is tried again, with the user's help if need be; what has arrived is recorded at once, so
// that an update that was interrupted goes on from there.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "app/boot/question.h"
#include "engine/scene/routine.h"
#include "update/game/game_version_entry.h"
#include "update/game/umain_helper.h"
#include "update/transfers/android_pkg_downloader.h"

namespace app {

class HotUpdate {
 public:
  // `isReleaseChanged`: the application was installed over an older one.
  explicit HotUpdate(bool isReleaseChanged) : _isReleaseChanged(isReleaseChanged) {}
  engine::Routine Run();

 private:
  using Package = update::GameUpdatePkgVerEntry;

  void Plan();
  void ClearFolder() const;
  engine::Routine AskWithoutWifi(int64_t bytes, bool& isAccepted);

  engine::Routine Apply(const Package& package, int32_t index);
  engine::Routine Fetch(const Package& package, int32_t index, std::string file, bool& isComplete);
  engine::Routine Listen(const Package& package, int32_t index, int attempt, std::string temporary, bool& isComplete);
  engine::Routine Verify(const Package& package, int32_t index, std::string temporary, bool& isGood);
  // `counted` of the package's bytes have come as far as `share` says.
  void ShowPackage(const Package& package, int32_t index, const std::string& tipKey, int64_t finished, int64_t counted,
                   float share);

  engine::Routine UpdateSingleFiles();
  engine::Routine FetchFiles();
  void Start(update::UMainUpdateHelper& load, size_t file) const;
  // Whether to try again at once.
  bool RetryNow(int32_t result, const std::string& filePath);
  void ShowFiles(int64_t bytes);

  const bool _isReleaseChanged;
  update::UpdateProgress _all;
  std::vector<Package> _packages;
  float _pkgBegan = 0;  // progress of all packages when the current one began
  update::AndroidPkgDownloader _downloader;
  int64_t _singleFilesTotalSize = 0;
  bool _updateConfirmAgree = false;
  bool _needSpecialSet = false;

  std::vector<update::GameResVerEntry> _files;
  int64_t _filesSize = 0;
  const std::shared_ptr<update::DownloadTurns> _turns =
      std::make_shared<update::DownloadTurns>(update::UMainUpdateHelper::umainUpdateThreadNum);
  bool _isUseBackUp = false;
  double _notConfirmTime = 0;  // until then a failure asks nobody
  std::unique_ptr<Question> _retry;
};

}  // namespace app
