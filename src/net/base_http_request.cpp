#include "net/base_http_request.h"

#include "core/coroutine_helper.h"

namespace net {

void BaseHttpRequest::Post(const std::string& url, const engine::HttpForm& form) {
  engine::HttpOptions options{.url = url, .method = engine::HttpMethod::Post, .body = form.Body()};
  options.responseTimeout = options.stallTimeout = Timeout;
  const auto request = std::make_shared<engine::HttpRequest>(std::move(options));
  core::BaseCoroutineHelper::Instance().StartCoroutine([request]() -> engine::Routine {
    request->Send();
    co_await request;
  });
}

}  // namespace net
