// Dates and durations for the scripts, as numbers and as texts. The game's calendar is that of UTC+8 wherever the
// device is; members that go by the device's own zone say so. A time stamp is seconds since 1970 began in UTC. Times
// outside the years 1 to 9999 and dates that can't be read throw; scripts see that as an error.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "core/format.h"
#include "lua/value.h"

namespace core {

class TimeUtils {
 public:
  static DateTime getDateTime(double timeStamp);
  // Fields "Year" to "Millisecond" of the script table.
  static void getDateTimeEx(double timeStamp, const lua::Table& result);
  static std::string ConvertDateTimeStr(double timeStamp, std::string_view formatStr);

  static std::string GetTimeYyyymmddHhmmss(double timeStamp);
  static std::string GetTimeYyyymmddHhmmss2(double timeStamp);
  static std::string GetTimeYyyymdHhmm(double timeStamp);
  static std::string GetTimeYyyymdHhmmss(double timeStamp);
  static std::string GetTimeMmddHhmmss(double timeStamp);
  static std::string GetTimeMmddHhmm(double timeStamp);
  static std::string GetTimeMmdd(double timeStamp);
  static std::string GetTimeHHmm(double timeStamp);
  static std::string GetTimeHH(double timeStamp);
  static std::string GetTimeHHmmss(double timeStamp);
  static std::string GetTimeYYMMDD(double timeStamp);
  static int32_t GetTimeHHmmInt(double timeStamp);  // 613 = 06:13
  static int32_t GetDayOfWeek(double timeStamp);    // 0 = Sunday

  static int64_t ConvertToTimestamp(int32_t year, int32_t month, int32_t day, int32_t hour, int32_t minute,
                                    int32_t second);
  // "2024-2-29 8:05:00" or "2024-2-29" in the device's zone; 0 for any other text.
  static int64_t GetTimeByStrFormat1(std::string_view timeStr);
  // HH:mm:ss in the device's zone.
  static std::string getTime(double time);
  // When the device's day begins that holds `time`, or one `theDay` - 1 days later.
  static int64_t GetOneDayByTime(double time, int32_t theDay);

  // Seconds from the first to the second.
  static double GetIntervalInTwoTime(std::string_view dt1, std::string_view dt2);
  static double GetIntervalInDateTime(DateTime dt1, DateTime dt2);

  // These two count the device's calendar as if it were UTC.
  static int64_t UnixTimeStamp();
  static int64_t getTimeByDate(std::string_view str);

  // Durations in seconds, 0 or more.
  static std::string GetTimeMS(int32_t leftTime);    // 02:05, without hours
  static std::string GetTimeMS2(int32_t leftTime);   // 62:05
  static std::string GetTimeMS3(int32_t leftTime);   // 62分钟05秒
  static std::string GetTimeLeft(int32_t leftTime);  // 01时02分05秒
  static std::string GetTimeHMS(int32_t leftTime);   // 1小时02分钟05秒
  static std::string GetTimeHMS1(int32_t leftTime);  // 1:02:05
  static std::string GetTimeHM(int32_t leftTime);    // with colour tags
  static std::string GetTimeDH(int32_t leftTime);    // 1 天 1 小时

  // Places for a profiler.
  static void BeginHotFuncTest(std::string_view /*name*/) {}
  static void EndHotFunctest(double /*check_time*/) {}
};

class DateTimeUtil {
 public:
  // Since 1970 by the device's calendar, with fraction.
  static double now_millisecond();
};

}  // namespace core
