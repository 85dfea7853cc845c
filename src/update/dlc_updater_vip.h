// Content levels: the base game needs none, and the scripts decide when the device fetches the files of higher ones. The
// level that the device has reached steers what the version lists call out of date.
#pragma once

#include <cstdint>

namespace update {

class DLCUpdaterVIP {
 public:
  // 0 when the local list says nothing readable.
  static int32_t GetCurrentDLC();
  static int32_t GetMaxDLC();

  // Kept for the scripts.
  static int32_t GetMinLastTime();
  static void SetMinLastTime(int32_t value);
};

}  // namespace update
