#include "update/transfers/sw_download_file.h"

#include <algorithm>

#include "core/game_logger.h"
#include "update/transfers/sw_downloader.h"

namespace update {

using core::GameLogger;

SWDownloadFile::SWDownloadFile(std::string url, std::string fileMD5, std::string filePath, bool isBreakPointResume,
                               int64_t fileSize, std::shared_ptr<DownloadTurns> turns)
    : _order{std::move(url), std::move(fileMD5), std::move(filePath), isBreakPointResume, fileSize, std::move(turns)} {}

void SWDownloadFile::Start(FileSaved saved) {
  _saved = std::move(saved);
  _isRunning = true;
  Join();
}

// Another transfer to the same place may have to end first: then `Update` asks again.
void SWDownloadFile::Join() {
  _swDownloader = SWDownloader::Join(_order, _wishes);
  _nextRecord = 0;
}

int64_t SWDownloadFile::Update() {
  if (_isRunning && !_swDownloader) Join();
  const int64_t size = GetDownloadSize();
  const auto record = _swDownloader ? _swDownloader->RecordAt(_nextRecord) : std::nullopt;
  if (!record) return size;
  ++_nextRecord;
  if (!record->IsLast()) {
    GameLogger::Error(record->msg);
  } else if (_wishes->state == 2) {
    Cancel();
    GameLogger::Info("[SWDownloadFile] abort download({0})", _order.path);
  } else if (record->res == SWDownloader::Stopped) {
    Join();  // the others wanted it no longer
  } else {
    if (record->res != Saved) GameLogger::Error(record->msg);
    EndSWThread();
    const std::string url = _order.url;
    const FileSaved saved = std::exchange(_saved, {});
    try {
      saved(record->res, record->drInfo);
    } catch (const std::exception& error) {
      GameLogger::Error("[SWDownloadFile] op FileSaved error({0})({1})", error.what(), url);
    }
  }
  return size;
}

int64_t SWDownloadFile::GetDownloadSize() const { return _swDownloader ? _swDownloader->Size() : _size; }

bool SWDownloadFile::IsWaiting() const { return _swDownloader ? _swDownloader->IsWaiting() : _isRunning; }

void SWDownloadFile::SetPauseState(int32_t res) {
  _wishes->state = res;
  if (_swDownloader) _swDownloader->Wake();
}

void SWDownloadFile::SetSpeedLimit(float speed) {
  _wishes->pauseTime = speed > 0 ? int32_t(std::min(8 * 1000 / double(speed), 60'000.0)) : 0;
}

void SWDownloadFile::Cancel() {
  EndSWThread();
  _saved = {};
}

void SWDownloadFile::EndSWThread() {
  _isRunning = false;
  _size = GetDownloadSize();
  if (const auto worker = std::exchange(_swDownloader, nullptr)) worker->Leave(_wishes);
}

}  // namespace update
