#include "physics/settings.h"

#include <gtest/gtest.h>

namespace physics {
namespace {

TEST(Settings, ConstantsKeepTheirExactFixedPointValues) {
  const std::pair<FP, std::int64_t> expected[] = {
      {Settings::AABBExtension, 214748368},
      {Settings::LinearSlop, 21474836},
      {Settings::AngularSlop, 149922641},
      {Settings::PolygonRadius, 42949672},
      {Settings::MaxLinearCorrection, 858993472},
      {Settings::MaxAngularCorrection, 599690565},
      {Settings::MaxTranslation, 8589934592},
      {Settings::MaxTranslationSquared, 17179869184},
      {Settings::MaxRotation, 6746518852},
      {Settings::MaxRotationSquared, 10597407030},
      {Settings::Baumgarte, 858993459},
      {Settings::ToiBaumgarte, 3221225472},
      {Settings::TimeToSleep, 2147483648},
      {Settings::LinearSleepTolerance, 42949672},
      {Settings::AngularSleepTolerance, 149922641},
  };
  for (const auto& [value, raw] : expected) EXPECT_EQ(value.RawValue(), raw);
}

}  // namespace
}  // namespace physics
