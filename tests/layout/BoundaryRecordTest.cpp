#include <gtest/gtest.h>

#include "Orbisk/CurveLoop.h"
#include "Tarvek/Vectors.h"
#include "curves/LegacyStairsUtil.h"
#include "fixtures/Records.h"
#include "layout/BdryCurveInfo.h"

namespace {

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

TEST(LegacyStairsUtil, OrientsCurvesInPlan) {
  const XYZ low{0, 0, 1}, high{4, 0, 3};
  const struct {
    const char* what;
    XYZ point;
    bool reverseElevation, testOnly, answer;
    XYZ start, end, nextPoint;
  } cases[] = {
      {"starts there", {0, 0, 7}, false, false, false, low, high, high},
      {"ends there", {4, 0, 7}, false, false, true, high, low, low},
      {"elsewhere", {1, 0, 1}, false, false, false, low, high, {1, 0, 1}},
      {"test at the end", {4, 0, 7}, false, true, true, low, high, {4, 0, 7}},
      {"starts there at another height", {0, 0, 3}, true, false, false, {0, 0, 3}, {4, 0, 1}, {4, 0, 1}},
      {"ends there at another height", {4, 0, 1}, true, false, true, {4, 0, 1}, {0, 0, 3}, {0, 0, 3}},
      {"ends there in space", {4, 0, 3}, true, false, true, high, low, low},
  };
  for (const auto& c : cases) {
    GLine line(low, high);
    XYZ point = c.point;
    EXPECT_EQ(orientCurveFromPoint(line, point, c.reverseElevation, c.testOnly), c.answer) << c.what;
    EXPECT_LT(vecDist(line.getEnd(0), c.start), 1e-9) << c.what;
    EXPECT_LT(vecDist(line.getEnd(1), c.end), 1e-9) << c.what;
    EXPECT_LT(vecDist(point, c.nextPoint), 1e-9) << c.what;
  }
}

TEST(LegacyStairsUtil, MovesAndMeasures) {
  GLine line({0, 0, 1}, {4, 0, 3});
  moveCurveToElevation(line, 10);
  EXPECT_LT(vecDist(line.getEnd(1), {4, 0, 12}), 1e-9);

  EXPECT_TRUE(isStrictlyBetween(3, 2, 1));
  EXPECT_FALSE(isStrictlyBetween(1, 1, 2));

  CurveLoop loop;
  double width = 9, maxX = 9, minY = 9;
  EXPECT_FALSE(getCurveLoopBBoxDimensions(loop, &width, nullptr, &maxX));
  EXPECT_EQ(std::tuple(width, maxX), std::tuple(0, 0));
  loop.append(makeOwner<GLine>(XYZ(1, 2, 0), XYZ(5, 2, 0)));
  loop.append(makeOwner<GLine>(XYZ(5, 2, 0), XYZ(5, -3, 0)));
  EXPECT_TRUE(getCurveLoopBBoxDimensions(loop, &width, nullptr, &maxX, nullptr, nullptr, &minY));
  EXPECT_EQ(std::tuple(width, maxX, minY), std::tuple(4, 5, -3));
}

}  // namespace
