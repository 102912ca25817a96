#include "curves/RedrawnCurves.h"

#include <gtest/gtest.h>

#include "fixtures/Loops.h"

namespace {

std::vector<RedrawnCurve> curvesOf(const CurveLoop& loop) {
  std::vector<RedrawnCurve> curves;
  for (const auto& curve : loop.getCurveArray()) curves.emplace_back(*curve);
  return curves;
}

TEST(RedrawnCurves, AreThoseWhoseEndsLieNearest) {
  using Points = std::vector<XYZ>;
  using Pairs = std::vector<std::pair<int, int>>;
  const Points line{{0, 0, 0}, {10, 0, 0}}, pieces{{0, 0, 0}, {2, 0, 0}, {10, 0, 0}},
      halves{{0, 0, 0}, {5, 0, 0}, {10, 0, 0}}, corner{{0, 0, 0}, {4, 0, 0}, {4, 3, 0}},
      cutCorner{{0, 0, 0}, {3.5, 0, 0}, {4, 0.5, 0}, {4, 3, 0}}, beside{{1, 2, 0}, {9, 2, 0}},
      behind{{10, 0, 0}, {20, 0, 0}}, aroundACorner{{0, 0, 0}, {0, 10, 0}}, storeyAbove{{0, 0, 12}, {10, 0, 12}};
  const struct {
    const char* what;
    Points before, after;
    Pairs pairs;
  } cases[] = {
      {"the longest piece goes on", line, pieces, {{1, 2}}},
      {"and is the whole line again", pieces, line, {{2, 1}}},
      {"of equal ones the first", line, halves, {{1, 1}}},
      {"the sides of a corner that is cut", corner, cutCorner, {{1, 1}, {2, 3}}},
      {"a line that is moved aside", line, beside, {{1, 1}}},
      {"not one that follows it", line, behind, {}},
      {"that leaves in another direction", line, aroundACorner, {}},
      {"or lies a storey above", line, storeyAbove, {}},
  };
  for (const auto& [what, before, after, pairs] : cases)
    EXPECT_EQ(matchRedrawnCurves(curvesOf(polyline(before)), curvesOf(polyline(after))), pairs) << what;
}

}  // namespace
