/*
 * Checks, on a single sloping line, turning a curve so that it starts at a given point in plan,
 * and moving it to a height. The answer tells whether the point was at the curve's far end; unless
 * only testing, the point then advances to the other end, ready for the next curve.
 */
#include "curves/CurvePlacement.h"

#include <gtest/gtest.h>

#include "Tarvek/Vectors.h"

namespace {

TEST(CurvePlacement, OrientsCurvesInPlan) {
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
  // With reverseElevation, a match in plan at the wrong height swaps the end heights: asked for
  // (0,0,3), the line runs from 3 to 1.
  for (const auto& c : cases) {
    GLine line(low, high);
    XYZ point = c.point;
    EXPECT_EQ(orientCurveFromPoint(line, point, c.reverseElevation, c.testOnly), c.answer) << c.what;
    EXPECT_LT(vecDist(line.getEnd(0), c.start), 1e-9) << c.what;
    EXPECT_LT(vecDist(line.getEnd(1), c.end), 1e-9) << c.what;
    EXPECT_LT(vecDist(point, c.nextPoint), 1e-9) << c.what;
  }
}

TEST(CurvePlacement, MovesACurveVertically) {
  GLine line({0, 0, 1}, {4, 0, 3});
  // The start goes from 1 to 10, so the end rises by the same 9.
  moveCurveToElevation(line, 10);
  EXPECT_LT(vecDist(line.getEnd(1), {4, 0, 12}), 1e-9);
}

}  // namespace
