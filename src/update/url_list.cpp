#include "update/url_list.h"

#include <algorithm>

namespace update {

void UrlList::Replace(std::string_view old, std::string_view with) {
  if (old.empty()) return;
  for (std::string* url : {&baseUrl, &configFileUrl, &updateUrl, &updatePackageUrl, &kernelFileUrl})
    for (size_t at = 0; (at = url->find(old, at)) != url->npos; at += with.size()) url->replace(at, old.size(), with);
}

void UrlList::ChangeCdn(const std::string& newBaseUrl) {
  Replace(std::string(baseUrl), newBaseUrl);
  baseUrl = newBaseUrl;
}

void UrlList::ChangeCdn(std::string newBaseUrl, std::string newConfigFileUrl, std::string newUpdateUrl,
                        std::string newUpdatePackageUrl, std::string newKernelFileUrl) {
  baseUrl = std::move(newBaseUrl);
  configFileUrl = std::move(newConfigFileUrl);
  updateUrl = std::move(newUpdateUrl);
  updatePackageUrl = std::move(newUpdatePackageUrl);
  kernelFileUrl = std::move(newKernelFileUrl);
}

int32_t UrlList::SwitchCdnState() {
  std::vector<std::string> servers;
  for (size_t at = 0; at <= useBackup.size();) {
    const size_t end = std::min(useBackup.find('|', at), useBackup.size());
    if (end > at) servers.push_back(useBackup.substr(at, end - at));
    at = end + 1;
  }
  const auto current = std::ranges::find_if(servers, [&](const auto& s) { return baseUrl.find(s) != baseUrl.npos; });
  if (servers.size() < 2 || current == servers.end()) return 0;
  const size_t next = size_t(current - servers.begin() + 1) % servers.size();
  Replace(*current, servers[next]);
  return next == 0 ? 1 : 2;
}

}  // namespace update
