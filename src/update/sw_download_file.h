// Downloads one file on a thread of its own: into a temporary neighbour first, then, when the MD5 is right, over the
// old file. What an interrupted download has brought is kept and gone on from. The owner calls `Update` now and then,
// which is where the result arrives.
#pragma once

#include <atomic>
#include <cstdint>
#include <mutex>
#include <optional>
#include <string>
#include <thread>

#include "engine/callback.h"
#include "engine/web/http.h"

namespace update {

class SWDownloadFile {
 public:
  enum Result : int32_t { Saved = 0, DownloadFailed = -1, MD5Failed = -2, WriteFailed = -3 };
  // `drInfo`: what the server has told of itself, for reports.
  using FileSaved = engine::Callback<void(int32_t result, const std::string& drInfo)>;

  static constexpr int Attempts = 3;
  inline static std::atomic<int> retryWaitMilliseconds{4000};

  // No MD5: any content is good.
  SWDownloadFile(std::string url, std::string md5, std::string filePath, bool isBreakPointResume);
  // Ends the download, which then reports nothing.
  ~SWDownloadFile();

  void Start(FileSaved saved);
  // Main thread. Reports the result when there is one, and tells how many bytes have come so far.
  int64_t Update();

 private:
  struct ThreadResData {
    int32_t res;
    std::string msg, drInfo;
  };

  ThreadResData Run(const std::stop_token& stop);
  ThreadResData SaveContent(engine::HttpStream& stream, int64_t start, const std::stop_token& stop);
  bool HasRightMD5() const;
  ThreadResData MoveIntoPlace() const;

  const std::string _url, _fileMD5, _filePath, _tmpFilePath;
  const bool _isBreakPointResume;
  FileSaved _saved;
  std::atomic<int64_t> _threadDownloadSize{0};
  std::mutex _lock;
  std::optional<ThreadResData> _threadRes;
  std::jthread _swThread;  // last: ends first
};

}  // namespace update
