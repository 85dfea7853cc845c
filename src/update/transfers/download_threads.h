// The two threads behind all downloads of files. One drives every transfer and sums up the bytes as they come. The
// other makes sure of files that are whole, many with one sync, and moves them into their places: a file counts from
// then on. Part of the player; `SWDownloader::Join` is the door.
#pragma once

#include <condition_variable>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include "engine/web/http.h"

namespace update {

class SWDownloader;

class DownloadThreads {
 public:
  DownloadThreads();
  ~DownloadThreads();

  void Begin(std::shared_ptr<SWDownloader> transfer);
  // Whether any is under way: each holds the streams.
  bool IsBusy() const { return streams.use_count() > 1; }

  const std::shared_ptr<engine::HttpStreams> streams = std::make_shared<engine::HttpStreams>();
  std::map<std::string, std::weak_ptr<SWDownloader>> byPath;  // main thread only

 private:
  using Transfers = std::vector<std::shared_ptr<SWDownloader>>;
  // A sync costs nearly the same for one file and for a hundred. Who waits for a single one hardly notices this.
  static constexpr std::chrono::milliseconds GatherTime{20};

  void Drive(const std::stop_token& stop);
  void Store(const std::stop_token& stop);

  std::mutex _lock;
  std::condition_variable_any _hasWhole;
  Transfers _new, _whole;
  bool _isFetching = false;      // more may soon be whole
  std::jthread _disk, _network;  // last: they end first
};

}  // namespace update
