// Decisions of the hot update that others share.
#pragma once

#include <cstdint>

namespace update {

class UMainHelper {
 public:
  // After a failed download: 0 when a backup server is now in use, 1 when there is none or the first one's turn has come.
  static int32_t SwitchCdn();
};

}  // namespace update
