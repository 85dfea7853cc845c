#include "update/device_files.h"

#include <sys/stat.h>

#include "core/files/file_utils.h"
#include "core/files/md5_hash.h"
#include "core/files/path_utils.h"

namespace update {

using core::PathUtils;

DeviceFiles::DeviceFiles() : _roots{PathUtils::PDBasePath(), PathUtils::SABasePath()} {}

bool DeviceFiles::HasWhole(const std::string& path, const std::string& md5) {
  const auto digest = core::FileUtils::GenFileMD5(PathUtils::GetAutoResRealFilePath(path));
  return digest && core::MD5Hash::Matches(*digest, md5);
}

int64_t DeviceFiles::Size(const std::string& path) {
  for (const std::string& root : _roots) {
    _file.assign(root).append(path);
    struct stat info;
    if (::stat(_file.c_str(), &info) == 0 && S_ISREG(info.st_mode)) return info.st_size;
  }
  return -1;
}

}  // namespace update
