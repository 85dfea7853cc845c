#include "update/sw_download_file.h"

#include <array>
#include <cerrno>
#include <condition_variable>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <memory>

#include "core/files/file_utils.h"
#include "core/files/md5_hash.h"
#include "core/game_logger.h"
#include "update/game_comm_paths.h"

namespace update {

using core::FileUtils;
using core::GameLogger;

namespace {

std::string Info(const engine::HttpResponse& response) {
  if (response.headers.empty()) return {};
  std::string info;
  for (const auto& [name, value] : response.headers) info += name + ":" + value + ", ";
  return info + "Status:" + std::to_string(response.status);
}

// Returns early when a stop is asked for.
void Wait(std::chrono::milliseconds time, const std::stop_token& stop) {
  std::mutex lock;
  std::unique_lock hold(lock);
  std::condition_variable_any().wait_for(hold, stop, time, [] { return false; });
}

}  // namespace

SWDownloadFile::SWDownloadFile(std::string url, std::string md5, std::string filePath, bool isBreakPointResume)
    : _url(std::move(url)), _fileMD5(std::move(md5)), _filePath(std::move(filePath)),
      _tmpFilePath(_filePath + std::string(GameCommPaths::DownloadTMPSuffixs[2])), _isBreakPointResume(isBreakPointResume) {}

SWDownloadFile::~SWDownloadFile() = default;

void SWDownloadFile::Start(FileSaved saved) {
  _saved = std::move(saved);
  _swThread = std::jthread([this](const std::stop_token& stop) {
    ThreadResData result = Run(stop);
    std::lock_guard lock(_lock);
    _threadRes = std::move(result);
  });
}

int64_t SWDownloadFile::Update() {
  std::optional<ThreadResData> result;
  {
    std::lock_guard lock(_lock);
    result.swap(_threadRes);
  }
  const int64_t size = _threadDownloadSize;
  if (result) {
    if (result->res != Saved) GameLogger::Error(result->msg);
    // The callee may drop this object.
    std::exchange(_saved, {})(result->res, result->drInfo);
  }
  return size;
}

SWDownloadFile::ThreadResData SWDownloadFile::Run(const std::stop_token& stop) {
  if (_filePath.empty()) return {WriteFailed, core::Format("[SWDownloadFile] no place to save {0}", _url), {}};
  if (!_isBreakPointResume) FileUtils::DeleteFile(_tmpFilePath);
  int64_t start = FileUtils::GetFileSize(_tmpFilePath);
  _threadDownloadSize = start;
  if (start > 0 && !_fileMD5.empty() && HasRightMD5()) return MoveIntoPlace();

  ThreadResData failure{DownloadFailed, "[SWDownloadFile] inner downloaed failed(code:0)", {}};
  for (int attempt = 1; !stop.stop_requested(); ++attempt) {
    engine::HttpStream stream({.url = _url, .firstByte = start, .responseTimeout = 5, .stallTimeout = 10}, stop);
    if (stream.Open()) return SaveContent(stream, start, stop);
    failure.drInfo = Info(stream.Response());
    if (attempt == Attempts) break;
    if (stream.Response().status == 416) {
      // What is here is no beginning of the file: it has become shorter since.
      FileUtils::DeleteFile(_tmpFilePath);
      _threadDownloadSize = start = 0;
    }
    Wait(std::chrono::milliseconds(retryWaitMilliseconds), stop);
  }
  return failure;
}

SWDownloadFile::ThreadResData SWDownloadFile::SaveContent(engine::HttpStream& stream, int64_t start,
                                                          const std::stop_token& stop) {
  const std::string info = Info(stream.Response());
  // A server without ranges sends the file from its beginning.
  const bool isRest = start > 0 && stream.Response().status == 206;
  if (!isRest) _threadDownloadSize = 0;

  if (const auto folder = FileUtils::GetFileDir(_tmpFilePath)) FileUtils::CreateDir(*folder);
  errno = 0;
  std::ofstream file(_tmpFilePath, isRest ? std::ios::binary | std::ios::app : std::ios::binary);
  std::array<char, 8192> buffer;
  while (file) {
    const size_t count = stream.Read(buffer.data(), buffer.size());
    if (count == 0) break;
    // Flushed, so that a crash loses no more than this piece.
    file.write(buffer.data(), std::streamsize(count)).flush();
    _threadDownloadSize += int64_t(count);
  }
  const bool isWritten = bool(file);
  const std::string reason = std::strerror(errno);
  file.close();

  const auto giveUp = [&](int32_t result, std::string message) {
    if (!_isBreakPointResume) FileUtils::DeleteFile(_tmpFilePath);
    return ThreadResData{result, std::move(message), info};
  };
  if (!isWritten) return giveUp(WriteFailed, core::Format("[SWDownloadFile] SaveContent error({0}:{1})({2})", reason, "", _filePath));
  if (stop.stop_requested() || stream.Result() != engine::RequestResult::Success)
    return giveUp(DownloadFailed, core::Format("[SWDownloadFile] {0} broke off ({1})", _url, stream.Error()));
  if (_fileMD5.empty() || HasRightMD5()) return MoveIntoPlace();
  FileUtils::DeleteFile(_tmpFilePath);
  return {MD5Failed, core::Format("[SWDownloadFile] MD5 error({0})", _tmpFilePath), info};
}

bool SWDownloadFile::HasRightMD5() const {
  std::ifstream file(_tmpFilePath, std::ios::binary);
  try {
    return file && core::MD5Hash::Verify(file, _fileMD5);
  } catch (const std::exception&) {
    return false;
  }
}

SWDownloadFile::ThreadResData SWDownloadFile::MoveIntoPlace() const {
  std::error_code error;
  std::filesystem::rename(_tmpFilePath, _filePath, error);
  if (!error) return {Saved, {}, {}};
  return {WriteFailed, core::Format("[SWDownloadFile] SaveContent error({0}:{1})({2})", error.message(), "", _filePath), {}};
}

}  // namespace update
