/*
 * Checks two ways of dividing railing paths: a closed loop of curves at its risers, and a path
 * where it would branch in plan. Both results are lists of index lists, compared as text.
 */
#include "stairs/element/RailingPathCurves.h"

#include <gtest/gtest.h>

#include "fixtures/Loops.h"

namespace {
std::string show(const Arr<Arr<int>>& paths) {
  std::string text;
  for (const Arr<int>& path : paths) {
    text += text.empty() ? "" : " | ";
    // Indexes are written without a gap, so the text is clear only for up to ten curves.
    for (const int index : path) text += std::to_string(index);
    if (path.empty()) text += "none";
  }
  return text;
}

TEST(RailingPathCurves, LieBetweenTheRisers) {
  const struct {
    int numCurves;
    Arr<RiserRange> risers;
    const char* paths;
  } cases[] = {
      {4, {}, "0123"},
      {4, {{1, 1}, {3, 3}}, "0 | 2"},
      {6, {{0, 1}, {4, 4}}, "5 | 23"},
      {4, {{2, 2}}, "301"},
      {4, {{3, 0}}, "12"},                 // over the start of the loop
      {5, {{1, 2}, {3, 3}}, "40 | none"},  // risers that touch
      {4, {{0, 1}, {2, 3}}, "none | none"},
      {2, {{0, 1}}, "none"},
  };
  // Path i ends at riser i and starts behind the riser before it, which for the first path is the
  // last riser. With 6 curves and risers at 0 to 1 and at 4, that gives 5, then 2 and 3.
  for (const auto& [numCurves, risers, paths] : cases) {
    EXPECT_EQ(show(findCurvesBetweenRisers(numCurves, risers)), paths);
  }
}

TEST(RailingPathCurves, AreCutWhereTheyBranchInPlan) {
  const auto split = [](const CurveLoop& path) {
    Arr<const GCurve*> curves;
    for (const auto& curve : path.getCurveArray()) curves.append(curve.get());
    return show(splitPathAtBranches(curves));
  };
  const XYZ a(0, 0, 0), b(4, 0, 1), c(4, 4, 2), d(0, 4, 3);
  EXPECT_EQ(split(polyline({a, b, c, d})), "012");
  EXPECT_EQ(split(polyline({a, b, c, d, atHeight(a, 4)})), "0123") << "may close on itself";
  EXPECT_EQ(split(polyline({a, b, c, d, atHeight(a, 4), atHeight(b, 5)})), "0123 | 4");
  // Downwards it is searched from its end.
  EXPECT_EQ(split(polyline({atHeight(b, 5), atHeight(a, 4), d, c, b, a})), "1234 | 0");
  EXPECT_EQ(split(CurveLoop()), "");
}
}  // namespace
