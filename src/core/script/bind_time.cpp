#include "core/script/bindings.h"
#include "core/script/script_paths.h"
#include "core/time_utils.h"

namespace core {

void BindTime(lua::Registry& r) {
  r.cls<DateTime>(paths::DateTime);
  r.cls<TimeUtils>(paths::TimeUtils)
      .fn<&TimeUtils::getDateTime>("getDateTime")
      .fn<&TimeUtils::getDateTimeEx>("getDateTimeEx")
      .fn<&TimeUtils::ConvertDateTimeStr>("ConvertDateTimeStr")
      .fn<&TimeUtils::getTime>("getTime")
      .fn<&TimeUtils::GetTimeByStrFormat1>("GetTimeByStrFormat1")
      .fn<&TimeUtils::ConvertToTimestamp>("ConvertToTimestamp")
      .fn<&TimeUtils::GetOneDayByTime>("GetOneDayByTime")
      .fn<&TimeUtils::GetTimeYyyymmddHhmmss>("GetTimeYyyymmddHhmmss")
      .fn<&TimeUtils::GetTimeYyyymmddHhmmss2>("GetTimeYyyymmddHhmmss2")
      .fn<&TimeUtils::GetDayOfWeek>("GetDayOfWeek")
      .fn<&TimeUtils::GetIntervalInTwoTime>("GetIntervalInTwoTime")
      .fn<&TimeUtils::GetIntervalInDateTime>("GetIntervalInDateTime");
  r.cls<DateTimeUtil>(paths::DateTimeUtil).fn<&DateTimeUtil::now_millisecond>("now_millisecond");
}

}  // namespace core
