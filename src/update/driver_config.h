// What the boot has found out and everybody after it reads.
#pragma once

#include <memory>
#include <string>

namespace update {

// The addresses of the content servers.
struct UrlList {
  std::string updateUrl;  // of single files; "{0}" stands for the file's version
};

struct DriverConfig {
  inline static std::unique_ptr<UrlList> urlList;  // null until the boot has read it
};

}  // namespace update
