// One file of the content server, in up to three tries; when none brings it, in up to three more from the next server.
// The caller says how to make the request and what the right answer is, waits for the routine, and finds the finished
// request in `uwr`, or none:
//
//   ResDownloadHelper helper(path, md5, svn, [=](const auto& url) {...}, [=](const auto& answer) {...});
//   co_await helper.StartDownload();
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "engine/scene/routine.h"
#include "engine/web/http.h"

namespace resources {

class ResDownloadHelper {
 public:
  using RequestPtr = std::shared_ptr<engine::HttpRequest>;
  using CreateDownloadUWRDelegate = std::function<RequestPtr(const std::string& url)>;
  using IsRight = std::function<bool(const engine::HttpRequest& answer)>;

  static constexpr int MAX_RETRYTIME = 3;
  static constexpr float RETRY_WAITTIME = 0.5f;
  // Seconds that a try may pass without a byte: before the first one, and between two.
  static constexpr float timeOutLimit = 3.0f, stallLimit = 30.0f;

  // `create` is called for each try.
  ResDownloadHelper(std::string path, std::string md5, int32_t svn, CreateDownloadUWRDelegate create, IsRight isRight)
      : _path(std::move(path)),
        _md5(std::move(md5)),
        _svn(svn),
        _createDownloadUWR(std::move(create)),
        _isRight(std::move(isRight)) {}
  ~ResDownloadHelper() { DisposeUWR(); }
  ResDownloadHelper(const ResDownloadHelper&) = delete;

  RequestPtr uwr;

  engine::Routine StartDownload();
  void DisposeUWR();

  // Where this version of the file lies, escaped.
  static std::string CreateURDownloadUrl(std::string_view url, std::string_view md5, int32_t svn);

 private:
  std::string Address() const;
  engine::Routine AskServer(std::string url, bool& isServerGood);
  static engine::Routine Try(RequestPtr request, int number);

  const std::string _path, _md5;
  const int32_t _svn;
  const CreateDownloadUWRDelegate _createDownloadUWR;
  const IsRight _isRight;
};

}  // namespace resources
