#include "update/transfers/log_respond_data.h"

#include <strings.h>

namespace update {

std::string LogRespondData::GetRespHeaderInfo(const engine::HttpHeaders& headers) {
  std::string info;
  for (const auto& [name, value] : headers)
    if (::strcasecmp(name.c_str(), "Set-Cookie") != 0) info += name + ":" + value + ", ";
  return info;
}

}  // namespace update
