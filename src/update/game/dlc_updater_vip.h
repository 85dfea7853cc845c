// Content levels: the base game needs none, and the scripts decide when the device fetches the files of higher ones,
// usually while the game is played: one file after another, slowly, with pauses in between. The level that the device
// has reached steers what the version lists call out of date.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "engine/callback.h"
#include "engine/scene/routine.h"
#include "update/game/game_version_entry.h"
#include "update/transfers/log_respond_data.h"
#include "update/transfers/sw_download_file.h"

namespace update {

using DLCSize = engine::Callback<void(int64_t)>;                                    // bytes of all files to fetch
using DLCDownloaded = engine::Callback<void(int32_t)>;                              // 0, or why a file failed
using DLCProgress = engine::Callback<void(const std::string& text, float part)>;

// The download of one level. Comes from `DLCUpdaterVIP`.
class DLCItem : public std::enable_shared_from_this<DLCItem> {
 public:
  void StartDLC(int32_t dlc, DLCSize onSize, DLCDownloaded onDownloaded, DLCProgress onDownloadProgress);
  // Others want to hear from now on; the size at once when it is known.
  void ReSet(DLCSize onSize, DLCDownloaded onDownloaded, DLCProgress onDownloadProgress);
  // Nobody hears of it.
  void Kill();
  bool alive() const { return _loading && !(_routine && _routine.IsDone()); }
  int32_t dlc() const { return _dlc; }

  void Stop();
  void Continue();
  void SetWaitFrame(int32_t frames);
  void SetSpeedLimit(float speed);

  // "1.50/12.00M". The part of nothing is no number.
  static std::string GenProgress(int64_t count, int64_t size, float& progress);

 private:
  static engine::Routine Run(std::shared_ptr<DLCItem> self);
  void DLCDown();
  void OnFile(const GameResVerEntry& entry, const std::string& url, const std::string& md5, int32_t result,
              const std::string& server);
  void Finish(int32_t result);
  void TellProgress(int64_t count) const;

  bool _loading = false;
  bool _stop = false;
  int32_t _dlc = 0;
  int64_t _size = -1;  // until the files are known
  int64_t _count = 0;
  std::vector<GameResVerEntry> _list;
  size_t _next = 0;
  int32_t _waitFrame = 0;
  int32_t _waitForFrame = 0;
  float _speed = 0;
  std::unique_ptr<SWDownloadFile> _loader;
  engine::RoutineHandle _routine;
  DLCSize _onSize;
  DLCDownloaded _onDownloaded;
  DLCProgress _onDownloadProgress;
};

// Part of the player.
class DLCUpdaterVIP {
 public:
  static constexpr int32_t DLC_DownloadOK = 0;

  // For whoever starts the application: hears of failed files; asks for another content server.
  static LogRespondData::SimLogRespond& simLogRespond();
  static engine::Callback<int32_t()>& switchCdn();

  // Only one level at a time: another one ends the first. The same one goes on, and tells the new callbacks.
  static void DownloadDLC(int32_t dlc, DLCSize onSize, DLCDownloaded onDownloaded, DLCProgress onDownloadProgress);
  static void KillDLC();
  // As at the start of the player, but for the chosen level.
  static void Reset();
  static void Stop();
  static void Continue();
  static bool loading();

  // 0 when the local list says nothing readable.
  static int32_t GetCurrentDLC();
  static int32_t GetMaxDLC();
  // What the scripts have chosen, as far as there is such a level; else the highest.
  static int32_t GetDownDLC();
  static void SetDownDLC(int32_t dlc);

  // Frames from the start of one file to that of the next, at least.
  static int32_t GetWaitFrame();
  static void SetWaitFrame(int32_t frames);
  // KiB a second; 0 or less: as fast as it can.
  static float GetSpeedLimit();
  static void SetSpeedLimit(float speed);
  static bool GetSupportBreakPointResume();
  static void SetSupportBreakPointResume(bool isOn);

  // Kept for the scripts.
  static int32_t GetMinLastTime();
  static void SetMinLastTime(int32_t value);
};

}  // namespace update
