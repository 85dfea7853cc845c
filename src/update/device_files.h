// Whether the device still has what a version list says that it has: stores lose files, and keep half of others. The
// lists ask before they are trusted.
#pragma once

#include <cstdint>
#include <string>

namespace update {

class DeviceFiles {
 public:
  DeviceFiles();

  // Looks at the size, and at the bytes only where that's another one: lists may be a little wrong.
  template <class Entry>
  bool Has(const Entry& entry) {
    return Size(entry.filePath) == entry.byteSize || HasWhole(entry.filePath, entry.version);
  }
  static bool HasWhole(const std::string& path, const std::string& md5);

 private:
  int64_t Size(const std::string& path);  // -1 when there is none

  const std::string _roots[2];  // a file of the store hides the installed one
  std::string _file;
};

}  // namespace update
