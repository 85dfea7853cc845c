#include "update/transfers/sw_downloader.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <condition_variable>
#include <climits>
#include <cstdio>
#include <cstring>
#include <map>

#include <unistd.h>

#include "core/files/file_utils.h"
#include "core/format.h"
#include "engine/limits.h"
#include "engine/parts.h"
#include "update/game_comm_paths.h"
#include "update/transfers/log_respond_data.h"

namespace update {

using core::FileUtils;
using core::Format;

namespace {

struct Running {
  const std::shared_ptr<engine::IdleConnections> idle = std::make_shared<engine::IdleConnections>();
  std::map<std::string, std::weak_ptr<SWDownloader>> byPath;
};

struct Close { void operator()(std::FILE* file) const { std::fclose(file); } };
using File = std::unique_ptr<std::FILE, Close>;

// Unbuffered: a crash loses no more than the piece on its way.
File Open(const std::string& path, const char* mode) {
  File file(std::fopen(path.c_str(), mode));
  if (file) std::setvbuf(file.get(), nullptr, _IONBF, 0);
  return file;
}

// Whether the answer to a question for the rest begins where it should.
bool IsRestFrom(int64_t start, const engine::HttpResponse& response) {
  const std::string_view range = engine::FindHeader(response.headers, "Content-Range");
  return response.status == 206 && (range.empty() || range.starts_with("bytes " + std::to_string(start) + "-"));
}

std::string_view NameOf(int status) {
  switch (status) {
    case 200: return "OK";
    case 206: return "Partial Content";
    case 301: return "Moved Permanently";
    case 302: return "Found";
    case 304: return "Not Modified";
    case 400: return "Bad Request";
    case 401: return "Unauthorized";
    case 403: return "Forbidden";
    case 404: return "Not Found";
    case 408: return "Request Timeout";
    case 416: return "Range Not Satisfiable";
    case 429: return "Too Many Requests";
    case 500: return "Internal Server Error";
    case 502: return "Bad Gateway";
    case 503: return "Service Unavailable";
    case 504: return "Gateway Timeout";
    default: return {};
  }
}

}  // namespace

std::string DownloaderResponseHelper::Info(const engine::HttpResponse& response) {
  if (response.headers.empty()) return {};
  const std::string_view status = NameOf(response.status);
  return LogRespondData::GetRespHeaderInfo(response.headers) + "Status:" + (status.empty() ? std::to_string(response.status) : std::string(status));
}

std::shared_ptr<SWDownloader> SWDownloader::Join(const DownloadOrder& order, Wishes wishes) {
  std::weak_ptr<SWDownloader>& running = engine::Part<Running>().byPath[order.path];
  if (const auto other = running.lock(); other && !other->IsEnded()) {
    if (other->_order.url != order.url || other->_order.md5 != order.md5) return nullptr;
    std::lock_guard lock(other->_lock);
    other->_wishes.push_back(std::move(wishes));
    return other;
  }
  auto worker = std::make_shared<SWDownloader>(order);
  worker->_wishes.push_back(std::move(wishes));
  worker->_swThread = std::thread([self = worker.get()] { self->Run(); });
  running = worker;
  return worker;
}

SWDownloader::SWDownloader(DownloadOrder order)
    : _order(std::move(order)), _temporary(_order.path + std::string(GameCommPaths::DownloadTMPSuffixs[2])),
      _mostBytes(engine::Part<engine::Limits>().FileOf(_order.size)), _idle(engine::Part<Running>().idle) {}

SWDownloader::~SWDownloader() {
  _stop.request_stop();
  if (_swThread.joinable()) _swThread.join();
}

void SWDownloader::Leave(const Wishes& wishes) {
  std::lock_guard lock(_lock);
  std::erase(_wishes, wishes);
}

void SWDownloader::EndIfUnwanted() {
  std::lock_guard lock(_lock);
  if (std::ranges::all_of(_wishes, [](const Wishes& one) { return one->state == 2; })) _stop.request_stop();
}

std::optional<SWDownloader::Record> SWDownloader::RecordAt(size_t index) const {
  std::lock_guard lock(_lock);
  return index < _records.size() ? std::optional(_records[index]) : std::nullopt;
}

void SWDownloader::Add(Record record) {
  std::lock_guard lock(_lock);
  _records.push_back(std::move(record));
}

bool SWDownloader::IsEnded() const {
  std::lock_guard lock(_lock);
  return !_records.empty() && _records.back().IsLast();
}

void SWDownloader::Wait(int milliseconds) {
  if (milliseconds <= 0) return;
  std::mutex lock;
  std::unique_lock hold(lock);
  std::condition_variable_any().wait_for(hold, _stop.get_token(), std::chrono::milliseconds(milliseconds), [] { return false; });
}

bool SWDownloader::MayGoOn() {
  for (; !_stop.stop_requested(); Wait(4)) {
    std::lock_guard lock(_lock);
    const auto wants = [this](int32_t state) { return std::ranges::any_of(_wishes, [=](const Wishes& one) { return one->state == state; }); };
    if (wants(0)) return true;
    if (!wants(1)) return false;
  }
  return false;
}

int SWDownloader::PauseTime() const {
  std::lock_guard lock(_lock);
  std::optional<int> shortest;
  for (const Wishes& one : _wishes)
    if (one->state == 0) shortest = std::min<int>(shortest.value_or(INT_MAX), one->pauseTime);
  return shortest.value_or(0);  // nobody goes on: `MayGoOn` waits
}

void SWDownloader::Run() {
  try {
    Add(Fetch());
  } catch (const std::exception& error) {
    Add({SWDownloadFile::WriteFailed, Format("[SWDownloadFile] SaveContent error({0}:{1})({2})", error.what(), "", _order.path), {}});
  }
  EndTurn();
}

SWDownloader::Record SWDownloader::Fetch() {
  if (_order.path.empty()) return {SWDownloadFile::WriteFailed, Format("[SWDownloadFile] no place to save {0}", _order.url), {}};
  if (CheckTemporary()) return MoveIntoPlace();
  _hasTurn = _order.turns && _order.turns->Take(_stop.get_token());
  std::string info;
  for (int attempt = 1; MayGoOn();) {
    const int64_t start = _size;
    engine::HttpStream stream({.url = _order.url, .firstByte = start, .responseTimeout = SW_HWR_TIMEOUT_MS / 1000.0,
                               .stallTimeout = SW_WS_TIMEOUT_MS / 1000.0}, _stop.get_token(), _idle);
    const bool isOpen = stream.Open();
    if (_stop.stop_requested()) break;
    const engine::HttpResponse& response = stream.Response();
    // What is here is no beginning of the file: it has become another one since. Or the server sends all of it anyway.
    if (start > 0 && (response.status == 416 || (isOpen && !IsRestFrom(start, response)))) {
      StartAnew();
      if (response.status != 200) continue;
    }
    if (isOpen) {
      const bool isRest = _size > 0;
      Record end = Save(stream);
      if (!isRest || end.res != SWDownloadFile::MD5Failed) return end;
      Add({Log, std::move(end.msg), {}});  // the beginning may have been that of an older version
      continue;
    }
    info = DownloaderResponseHelper::Info(response);
    Add({Log, Format("[SWSinDownloader] op StartDownload error({0})({1})\n{2}", stream.Error(), _order.url, ""), {}});
    if (attempt++ == Attempts) return {SWDownloadFile::DownloadFailed, "[SWDownloadFile] inner downloaed failed(code:0)", info};
    Wait(retryWait);
  }
  return {Stopped, {}, {}};
}

void SWDownloader::EndTurn() {
  if (std::exchange(_hasTurn, false)) _order.turns->Give();
}

void SWDownloader::StartAnew() {
  FileUtils::DeleteFile(_temporary);
  _digest = {};
  _size = 0;
}

bool SWDownloader::CheckTemporary() {
  if (!_order.isResumed) StartAnew();
  const File file = Open(_temporary, "rbe");
  if (!file) return false;
  std::vector<char> block(256 << 10);
  while (!_stop.stop_requested()) {
    const size_t count = std::fread(block.data(), 1, block.size(), file.get());
    if (count == 0) break;
    _digest.Add({block.data(), count});
    _size += int64_t(count);
  }
  if (std::ferror(file.get())) {
    Add({CheckFailed, Format("[SWDownloadFile] begin tmpfile check error({0})({1})\n{2}", std::strerror(errno), _temporary, ""), {}});
    StartAnew();
    return false;
  }
  if (!_order.md5.empty()) return _size > 0 && core::MD5Hash::Matches(_digest.Text(), _order.md5);
  if (_order.size > 0 && _size > _order.size) StartAnew();
  return _order.size > 0 && _size == _order.size;
}

SWDownloader::Record SWDownloader::Save(engine::HttpStream& stream) {
  const std::string info = DownloaderResponseHelper::Info(stream.Response());
  const auto giveUp = [&](int32_t result, std::string message) -> Record {
    if (!_order.isResumed) FileUtils::DeleteFile(_temporary);
    return {result, std::move(message), info};
  };
  if (const auto folder = FileUtils::GetFileDir(_temporary)) FileUtils::CreateDir(*folder);
  File file = Open(_temporary, _size > 0 ? "abe" : "wbe");
  std::string reason = std::strerror(errno);
  std::array<char, BuffSize> buffer;
  for (int64_t sincePause = 0; file;) {
    if (!MayGoOn()) return giveUp(Stopped, {});
    const size_t count = stream.Read(buffer.data(), buffer.size());
    if (count == 0) break;
    if (std::fwrite(buffer.data(), 1, count, file.get()) != count) {
      reason = std::strerror(errno);
      file.reset();
    }
    _digest.Add({buffer.data(), count});
    _size += int64_t(count);
    sincePause += int64_t(count);
    if (_size > _mostBytes) {
      StartAnew();
      return {SWDownloadFile::DownloadFailed, Format("[SWDownloadFile] {0} has more than {1} bytes", _order.url, _mostBytes), info};
    }
    if (sincePause < BuffSize) continue;
    sincePause -= BuffSize;
    Wait(PauseTime());
  }
  if (!file)
    return giveUp(SWDownloadFile::WriteFailed, Format("[SWDownloadFile] SaveContent error({0}:{1})({2})", reason, "", _order.path));
  if (_stop.stop_requested()) return giveUp(Stopped, {});
  if (stream.Result() != engine::RequestResult::Success)
    return giveUp(SWDownloadFile::DownloadFailed, Format("[SWDownloadFile] {0} broke off ({1})", _order.url, stream.Error()));
  if (_order.md5.empty() || core::MD5Hash::Matches(_digest.Text(), _order.md5)) return MoveIntoPlace();
  StartAnew();
  return {SWDownloadFile::MD5Failed, Format("[SWDownloadFile] MD5 error({0})", _temporary), info};
}

// Synced before it counts: later starts trust what the lists say is there.
SWDownloader::Record SWDownloader::MoveIntoPlace() {
  EndTurn();  // the disk takes its time; others may use the network
  const File file = Open(_temporary, "rbe");
  if (file && ::fsync(::fileno(file.get())) == 0 && std::rename(_temporary.c_str(), _order.path.c_str()) == 0)
    return {SWDownloadFile::Saved, {}, {}};
  return {SWDownloadFile::WriteFailed, Format("[SWDownloadFile] SaveContent error({0}:{1})({2})", std::strerror(errno), "", _order.path), {}};
}

}  // namespace update
