// The transfer behind `SWDownloadFile`: it fetches one file for all who want it, and owns nothing but values and its
// own temporary file. `DownloadThreads` carries it on. What happens is kept as records, which each of them reads at its
// own pace.
#pragma once

#include <chrono>
#include <cstdint>
#include <cstdio>
#include <mutex>
#include <optional>
#include <vector>

#include "core/files/md5_hash.h"
#include "engine/web/http.h"
#include "update/transfers/sw_download_file.h"

namespace update {

// One line for reports. Cookies stay out of it.
struct DownloaderResponseHelper {
  static std::string Info(const engine::HttpResponse& response);
};

struct CloseFile { void operator()(std::FILE* file) const { std::fclose(file); } };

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
  using Clock = std::chrono::steady_clock;

  SWDownloader(DownloadOrder order, int64_t mostBytes, std::shared_ptr<engine::HttpStreams> streams);

  // ---- main thread

  // Takes part in the transfer of this file, or begins one. Null while another one to the same place has to end: of
  // another version, or left by all.
  static std::shared_ptr<SWDownloader> Join(const DownloadOrder& order, Wishes wishes);
  // The last who leaves ends the transfer.
  void Leave(const Wishes& wishes);
  // The wishes have changed.
  void Wake() { _streams->Wake(); }

  std::optional<Record> RecordAt(size_t index) const;
  int64_t Size() const { return _size; }
  // For its turn, its next attempt or an answer.
  bool IsWaiting() const { return _isWaiting; }

  // ---- network thread

  // Goes on as far as it can without waiting. When it wants to be asked again, if nothing happens before.
  Clock::time_point Step(Clock::time_point now);
  // All of it is there, and right: it waits for `MoveIntoPlace`.
  bool IsWhole() const { return _state == State::Whole; }
  bool IsEnded() const;

  // ---- disk thread

  const std::string& Temporary() const { return _temporary; }
  // After the sync, or its error.
  void MoveIntoPlace(int error);

 private:
  enum class State { New, Checking, Ready, Receiving, Whole };
  enum class Wish { GoOn, Pause, Stop };

  void Begin();
  // Takes up what is there of the file, piece by piece.
  void Check();
  void StartAnew();
  void Send();
  bool Receive(std::string_view bytes);
  void OnAnswer();
  // These end the request from inside.
  [[noreturn]] void Fail(Record failure);
  [[noreturn]] void FailToWrite();
  Record WriteFailure(int error) const;
  void OnEnd(bool isGood);
  void EndRequest();
  void GiveUp(Record record);

  void Add(Record record);
  Wish WhatAllWant() const;
  int PauseTime() const;

  const DownloadOrder _order;
  const std::string _temporary;
  const int64_t _mostBytes;  // an answer without end must not fill the device
  const std::shared_ptr<engine::HttpStreams> _streams;
  std::atomic<int64_t> _size{0};  // of the temporary file
  std::atomic<bool> _isWaiting{true};

  State _state = State::New;
  core::MD5Digest _digest;  // of the temporary file
  std::unique_ptr<std::FILE, CloseFile> _file;
  int _attempt = 0;
  Clock::time_point _next;  // nothing moves before
  bool _isHeld = false;
  bool _isRest = false;     // the answer goes on where the file ended
  bool _isRefused = false;  // it is neither that nor the whole
  std::optional<Record> _failure;
  std::unique_ptr<engine::HttpStream> _stream;

  mutable std::mutex _lock;
  std::vector<Record> _records;
  std::vector<Wishes> _wishes;
};

}  // namespace update
