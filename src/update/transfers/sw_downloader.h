// The thread behind `SWDownloadFile`: it fetches one file for all who want it, and owns nothing but values and its own
// temporary file. What happens is kept as records, which each of them reads at its own pace.
#pragma once

#include <cstdint>
#include <mutex>
#include <optional>
#include <thread>
#include <vector>

#include "core/files/md5_hash.h"
#include "engine/web/http.h"
#include "update/transfers/sw_download_file.h"

namespace update {

// One line for reports. Cookies stay out of it.
struct DownloaderResponseHelper {
  static std::string Info(const engine::HttpResponse& response);
};

class SWDownloader {
 public:
  static constexpr int Attempts = 3;
  static constexpr int BuffSize = 8192;
  // Milliseconds between two attempts, to the answer's beginning, and to its next byte.
  inline static std::atomic<int> retryWait{4000}, SW_HWR_TIMEOUT_MS{5000}, SW_WS_TIMEOUT_MS{10000};

  enum Kind : int32_t { CheckFailed = 1, Stopped = 2, Log = 3 };
  struct Record {
    int32_t res;  // the result, or one of these kinds
    std::string msg, drInfo;
    bool IsLast() const { return res != CheckFailed && res != Log; }
  };
  using Wishes = std::shared_ptr<const DownloadWishes>;

  // Main thread. Takes part in the transfer of this file, or begins one. Null while another version of the file is under
  // way to the same place.
  static std::shared_ptr<SWDownloader> Join(const DownloadOrder& order, Wishes wishes);
  explicit SWDownloader(DownloadOrder order);
  // The last who drops it ends the transfer, and waits for that.
  ~SWDownloader();
  void Leave(const Wishes& wishes);
  void EndIfUnwanted();

  std::optional<Record> RecordAt(size_t index) const;
  int64_t Size() const { return _size; }

 private:
  void Run();
  Record Fetch();
  // Takes up what is there of the file. True when that is all of it.
  bool CheckTemporary();
  void StartAnew();
  Record Save(engine::HttpStream& stream);
  Record MoveIntoPlace();
  void EndTurn();

  void Add(Record record);
  bool IsEnded() const;
  // Waits while all want a pause. False when nobody wants the file any longer.
  bool MayGoOn();
  int PauseTime() const;
  void Wait(int milliseconds);

  const DownloadOrder _order;
  const std::string _temporary;
  const int64_t _mostBytes;  // an answer without end must not fill the device
  const std::shared_ptr<engine::IdleConnections> _idle;
  bool _hasTurn = false;
  std::atomic<int64_t> _size{0};  // of the temporary file
  core::MD5Digest _digest;        // of the same

  mutable std::mutex _lock;
  std::vector<Record> _records;
  std::vector<Wishes> _wishes;
  std::stop_source _stop;
  std::thread _swThread;
};

}  // namespace update
