// Posts a form and forgets it: nobody hears of the answer.
#pragma once

#include <string>

#include "engine/web/http.h"

namespace net {

struct BaseHttpRequest {
  static constexpr double Timeout = 30;  // seconds without a byte; a dead server must not gather open requests

  static void Post(const std::string& url, const engine::HttpForm& form);
};

}  // namespace net
