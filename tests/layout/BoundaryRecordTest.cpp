/*
 * Checks BdryCurveInfo, the record of one boundary curve with its bounds, period and id: how a
 * parameter is shifted by whole periods into the bounds, when it is left alone, and what comes
 * back after storing.
 */
#include <gtest/gtest.h>

#include "Tarvek/Vectors.h"
#include "fixtures/Records.h"
#include "layout/BdryCurveInfo.h"

namespace {

// normalizeParam changes its argument in place, so the by-value copy is what gets returned.
double normalised(double param, const BdryCurveInfo& info) {
  BdryCurveInfo::normalizeParam(param, info);
  return param;
}

TEST(BdryCurveInfo, BringsParametersIntoTheBoundsOfACyclicCurve) {
  GArc arc({0, 0, 0}, {0, 0, 1}, {1, 0, 0}, 2);
  arc.boundCurve(1, 5);
  BdryCurveInfo info;
  info.setCurve(arc);
  EXPECT_NEAR(normalised(2 + 3 * twoPi, info), 2, 1e-9);
  EXPECT_NEAR(normalised(2 - 2 * twoPi, info), 2, 1e-9);
  EXPECT_EQ(normalised(5, info), 5);
  // Near 6e12 neighbouring doubles lie about 0.001 apart, which is why only 1e-2 is asked here.
  EXPECT_NEAR(normalised(2 + 1e12 * twoPi, info), 2, 1e-2) << "in one step";

  info.m_cyclic = false;
  EXPECT_EQ(normalised(100, info), 100);
}

TEST(BdryCurveInfo, LeavesParametersOfACyclicRecordWithoutAPeriod) {
  BdryCurveInfo info;
  info.m_cyclic = true;
  for (const double period : {0., -1., 1e-10, std::nan("")}) {
    info.m_period = period;
    EXPECT_EQ(normalised(3, info), 3) << period;
    EXPECT_EQ(normalised(-3, info), -3) << period;
  }
}

TEST(BdryCurveInfo, IsStoredWithItsCurve) {
  BdryCurveInfo info;
  info.setCurve(GLine({0, 0, 0}, {3, 0, 0}));
  info.m_id = ElementId(8);
  const BdryCurveInfo loaded = storedAndLoaded(info);
  EXPECT_EQ(loaded.m_bds, (std::array{0., 3.}));
  EXPECT_EQ(loaded.m_pCurve->getEnd(1), XYZ(3, 0, 0));
  EXPECT_EQ(loaded.m_id, ElementId(8));
}

}  // namespace
