// The addresses of the content servers. All of them lie on the one in use; when it fails, the next of the backup list
// takes its place in every address.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace update {

struct UrlList {
  std::string updateUrl;  // of single files; "{0}" stands for the file's version
  std::string baseUrl;
  std::string configFileUrl;
  std::string updatePackageUrl;
  std::string kernelFileUrl;
  std::string versionCustomContent;  // the release's own text, for the scripts
  std::string useBackup;             // servers, with bars between them: "a.com|b.com"

  // Puts the new base into the place of the old one in all addresses.
  void ChangeCdn(const std::string& newBaseUrl);
  void ChangeCdn(std::string newBaseUrl, std::string newConfigFileUrl, std::string newUpdateUrl, std::string newUpdatePackageUrl,
                 std::string newKernelFileUrl);

  // Goes on to the next server of the backup list: 0 nothing changed, 1 now on the first one, 2 on another.
  int32_t SwitchCdnState();

 private:
  void Replace(std::string_view old, std::string_view with);
};

}  // namespace update
