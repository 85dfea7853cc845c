// One download in up to three tries. The caller says how to make the request, waits for the routine, and finds the
// finished request in `uwr`, or none:
//
//   ResDownloadHelper helper([=] { return std::make_shared<engine::HttpRequest>(engine::HttpOptions{.url = url}); });
//   co_await helper.StartDownload();
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "engine/scene/routine.h"
#include "engine/web/request.h"

namespace resources {

class ResDownloadHelper {
 public:
  using CreateDownloadUWRDelegate = std::function<std::shared_ptr<engine::Request>()>;

  static constexpr int MAX_RETRYTIME = 3;
  static constexpr float RETRY_WAITTIME = 0.5f;
  // Seconds that a try may pass without a byte: before the first one, and between two.
  static constexpr float timeOutLimit = 3.0f, stallLimit = 30.0f;

  // Called for each try.
  explicit ResDownloadHelper(CreateDownloadUWRDelegate create) : _createDownloadUWR(std::move(create)) {}
  ~ResDownloadHelper() { DisposeUWR(); }
  ResDownloadHelper(const ResDownloadHelper&) = delete;

  std::shared_ptr<engine::Request> uwr;

  engine::Routine StartDownload();
  void DisposeUWR();

  // Where this version of the file lies, escaped.
  static std::string CreateURDownloadUrl(std::string_view url, std::string_view md5, int32_t svn);

 private:
  static engine::Routine Try(std::shared_ptr<engine::Request> request, int number);
  const CreateDownloadUWRDelegate _createDownloadUWR;
};

}  // namespace resources
