#include "core/script/bindings.h"
#include "core/time_utils.h"

namespace core {

void BindTime(lua::Registry& r) {
  r.cls<DateTime>("Engine.DateTime");
  r.cls<TimeUtils>("GameEngine.Utils.TimeUtils")
      .members<&TimeUtils::getDateTime, &TimeUtils::getDateTimeEx, &TimeUtils::ConvertDateTimeStr, &TimeUtils::getTime,
               &TimeUtils::GetTimeByStrFormat1, &TimeUtils::ConvertToTimestamp, &TimeUtils::GetOneDayByTime,
               &TimeUtils::GetTimeYyyymmddHhmmss, &TimeUtils::GetTimeYyyymmddHhmmss2, &TimeUtils::GetDayOfWeek,
               &TimeUtils::GetIntervalInTwoTime, &TimeUtils::GetIntervalInDateTime>();
  r.cls<DateTimeUtil>("GameEngine.Utils.DateTimeUtil").members<&DateTimeUtil::now_millisecond>();
}

}  // namespace core
