// Downloads one file in the background: into a temporary neighbour first, then, when the MD5 is right, over the old
// file. What an interrupted download has brought is kept and gone on from. The owner calls `Update` once a frame, which
// is where the result arrives.
//
//   SWDownloadFile download(url, md5, file, true, size);
//   download.Start([](int32_t result, const std::string&) { ... });
//
// Two for the same file share one transfer. Main thread only.
#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <string>

#include "engine/callback.h"

namespace update {

class SWDownloader;

// Lets only so many of those who share it use the network at once.
struct DownloadTurns {
  int free;  // the network thread's
};

struct DownloadOrder {
  std::string url;
  std::string md5;  // empty: any content is good
  std::string path;
  bool isResumed = false;  // keeps what came of a download that broke off, and goes on from there
  int64_t size = 0;        // 0 = unknown
  std::shared_ptr<DownloadTurns> turns = {};
};

// What one who wants a file asks of its transfer.
struct DownloadWishes {
  std::atomic<int32_t> state{0};      // 0 run, 1 pause, 2 stop
  std::atomic<int32_t> pauseTime{0};  // milliseconds after each buffer, which slow it down
};

class SWDownloadFile {
 public:
  enum Result : int32_t { Saved = 0, DownloadFailed = -1, MD5Failed = -2, WriteFailed = -3 };
  // `drInfo`: what the server has told of itself, for reports.
  using FileSaved = engine::Callback<void(int32_t result, const std::string& drInfo)>;

  SWDownloadFile(std::string url, std::string fileMD5, std::string filePath, bool isBreakPointResume,
                 int64_t fileSize = 0, std::shared_ptr<DownloadTurns> turns = {});
  ~SWDownloadFile() { Cancel(); }
  SWDownloadFile(const SWDownloadFile&) = delete;

  // Once.
  void Start(FileSaved saved);
  // Reports the result when there is one, and tells how many bytes have come so far. The callback may drop this object.
  int64_t Update();
  int64_t GetDownloadSize() const;
  // For its turn, its next attempt or an answer.
  bool IsWaiting() const;

  // 0 goes on, 1 pauses, 2 ends it without a result. Of several who want the file, one who goes on is enough.
  void SetPauseState(int32_t res);
  // KiB a second; 0 or less: as fast as it can.
  void SetSpeedLimit(float speed);
  // Nothing is reported any more.
  void Cancel();
  void EndSWThread();

 private:
  void Join();

  const DownloadOrder _order;
  const std::shared_ptr<DownloadWishes> _wishes = std::make_shared<DownloadWishes>();
  FileSaved _saved;
  std::shared_ptr<SWDownloader> _swDownloader;
  size_t _nextRecord = 0;
  bool _isRunning = false;
  int64_t _size = 0;  // when it ended
};

}  // namespace update
