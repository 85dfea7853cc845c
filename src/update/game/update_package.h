// Unpacks an update package into the store on a thread of its own. The thread has only values and files; what it has
// put into place comes to the main thread in portions, which records them in the version list.
// `GameUpdater::UnzipAndUpdate` does that.
#pragma once

#include <atomic>
#include <cstdint>
#include <mutex>
#include <optional>
#include <stop_token>
#include <string>
#include <string_view>
#include <thread>
#include <vector>

#include "update/game/game_version_entry.h"
#include "update/game/store_folder.h"
#include "update/game/zip_archive.h"
#include "update/game_comm_paths.h"

namespace update {

// An open package, and its list of the files in it.
struct UpdatePackage {
  ZipArchive archive;
  std::string list;

  // None, and warnings, when it can't be used. Any thread.
  static std::optional<UpdatePackage> Open(const std::string& file);
};

class PackageExtraction {
 public:
  static constexpr std::string_view EXTRACTFILE_TMPEXT = GameCommPaths::DownloadTMPSuffixs[4];

  // `store`: the folder that the entries' paths begin in. `file` is for the log.
  PackageExtraction(ZipArchive archive, std::string file, std::vector<GameResVerEntry> entries, int64_t totalByteSize,
                    std::string store);

  // What lies in its place since the last call.
  std::vector<GameResVerEntry> TakeExtracted();
  float Progress() const { return _progress; }
  // After this nothing more comes.
  bool IsEnd() const { return _isEnd; }

 private:
  // Syncing costs as much for many files as for one; what a killed process had not moved yet is unpacked again.
  static constexpr int64_t PortionSize = 64 << 20;

  void Run(const std::stop_token& stop);
  bool Extract(const GameResVerEntry& entry, const std::stop_token& stop) const;
  void MoveIntoPlace(std::vector<GameResVerEntry> portion);

  const ZipArchive _archive;
  const std::string _file;
  const std::vector<GameResVerEntry> _entries;
  const int64_t _totalByteSize;
  const StoreFolder _store;
  std::atomic<float> _progress{0};
  std::atomic<bool> _isEnd{false};
  std::mutex _lock;
  std::vector<GameResVerEntry> _extracted;
  std::jthread _thread;  // last: ends first
};

}  // namespace update
