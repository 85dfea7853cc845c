// Decisions, texts and checks of the hot update, and the single-file downloads that it runs side by side. The start-up
// around it and the scripts' application data use some of them too.
#pragma once

#include <cmath>
#include <cstdint>
#include <memory>
#include <string>

#include "engine/callback.h"
#include "engine/scene/routine.h"
#include "update/transfers/sw_download_file.h"

namespace update {

// As texts show them, with one decimal: what is there rounded down, what is needed rounded up.
inline double MegabytesDown(int64_t size) { return std::floor(double(size) / (1 << 20) * 10) / 10; }
inline double MegabytesUp(int64_t size) { return std::ceil(double(size) / (1 << 20) * 10) / 10; }

// How far the hot update is: first its packages, then single files. The loading screen tells it.
struct UpdateProgress {
  bool isSilence = false;        // nothing but a percentage
  bool isShowTotalProg = false;  // with all bytes
  int64_t hasDownloadedSize = 0, curDownloadedSize = 0, allFileTotalSize = 0;
  int64_t pkgListSize = 0;
  int32_t totalDownloadCount = 1;
  // From 0 to 1, and what each of the two counts for.
  float pkgUpdatedProg = 0, pkgUpdateProgPercent = 0;
  float singleFilesUpdatedProg = 0, singleFilesUpdateProgPercent = 1;

  float Total() const {
    return pkgUpdatedProg * pkgUpdateProgPercent + singleFilesUpdatedProg * singleFilesUpdateProgPercent;
  }
  // Of all packages: `share` of one that has come so far.
  float PkgPart(int64_t finishedSize, float share) const {
    return pkgListSize > 0 ? float(double(finishedSize) / double(pkgListSize)) * share : 0;
  }
};

class UMainHelper {
 public:
  using ShowProgress = engine::Callback<void(float progress, const std::string& text)>;
  // The loading screen, which lies above.
  static ShowProgress& showProgress();

  // What the device can do: 1 when it has textures in ASTC format, as packages of the better quality bring them; videos
  // in high definition (1) or not (0).
  static bool CheckResVarLevel();
  static int32_t CheckExtraResType();
  // An order of the last run, which needs no more than an acknowledgement.
  static void CheckClearCache();
  static void ClearLocalCache() {}

  static bool NeedShowTip(int64_t size) { return size > 10 << 20; }
  static bool NeedShowNoWifiUpdateCheck(int64_t size);
  // What the packages count for, against the single files.
  static float CalcUPPercent(int64_t pkgListSize, int64_t singleFilesTotalSize);
  static void ModifyPkgDownloadParam(float& download, float& verify, float& unzip, float& upVer);
  // Whether single files are the shorter way than a release's base packages. `isConfigured`: the server list tells what
  // all single files weigh; `isReleaseChanged`: the application was installed over an older one.
  static bool IsClearBBPkg(int64_t pkgListSize, int64_t singleFilesTotalSize, bool isConfigured, bool isReleaseChanged);
  static void ClearServerResVersByStep(int32_t step);
  static void ClearUselessPkgAndTmpFile();

  // The MD5 comes from a thread; meanwhile the progress, from 0 to 1, runs at a steady pace. No MD5: the file can't be
  // read.
  static engine::Routine VerifyGenFileMD5(std::string filePath, int64_t totalSize,
                                          engine::Callback<void(float)> onProgress,
                                          engine::Callback<void(const std::string&)> onFinished);

  // After a failed download: 0 when a backup server is now in use, 1 when there is none or the first one's turn has
  // come.
  static int32_t SwitchCdn();

  static void OnUpdateProgress(const std::string& tips, const UpdateProgress& all);
  // One step of a package: `tipKey` names its text, `index` counts the packages from 0.
  static void UpdatePkgProgressToProg(int64_t byteSize, int64_t finishedSize, int32_t index, const std::string& tipKey,
                                      const UpdateProgress& all);
  // The same for a step that was done before: runs through it in half a second. `all` must outlive it; `curPkgProg`:
  // where this package began.
  static engine::Routine UpdatePkgProgress(int64_t byteSize, int32_t index, std::string tipKey, float curPkgProg,
                                           float share, UpdateProgress& all);
};

// One of the downloads of single files that run side by side.
class UMainUpdateHelper {
 public:
  static constexpr int32_t umainUpdateThreadNum = 3;
  static constexpr float dontConfirmTime = 1;  // seconds after the user's answer in which a failure asks nobody
  static constexpr int64_t readFileSpeed = 10 << 20;
  static constexpr float readFileLeftWait = 1258291.25f;

  UMainUpdateHelper() = default;
  UMainUpdateHelper(const UMainUpdateHelper&) = delete;

  // The file's place in the caller's list comes along.
  void StartLoad(const std::string& filePath, int32_t index, std::shared_ptr<DownloadTurns> turns = {});
  // Once a frame: the bytes so far.
  int64_t Update();

  int32_t index() const { return _index; }
  bool done() const { return _done; }
  int32_t result() const { return _result; }  // a SWDownloadFile::Result
  // Nothing comes from the content server that it was started with, and another one is in use by now.
  bool IsLeftBehind() const;

 private:
  int32_t _index = 0;
  bool _done = false;
  int32_t _result = 0;
  std::string _server;
  std::shared_ptr<SWDownloadFile> _nowLoader;
};

}  // namespace update
