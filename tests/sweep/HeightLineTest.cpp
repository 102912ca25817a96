#include "sweep/HeightLine.h"

#include <gtest/gtest.h>

namespace {

std::vector<double> paramsOf(const HeightLine& line) {
  std::vector<double> params;
  for (const HeightKnot& knot : line) params.push_back(knot.param);
  return params;
}

// A line that bends alike at both ends bends so in a drawing, too, where one end is a hair longer.
TEST(HeightLine, IsSimplifiedAlikeFromBothEnds) {
  for (const double hair : {0., 1e-6, -1e-4, 3e-4}) {
    const HeightLine line{{0, 0}, {2, 0.5}, {3, 1}, {5, 2 + hair}, {6, 2.5}, {8, 3}};
    EXPECT_EQ(paramsOf(simplifyHeightLine(line, 0.3)), (std::vector<double>{0, 8}));
    EXPECT_EQ(paramsOf(simplifyHeightLine(line, 0.2)), (std::vector<double>{0, 2, 6, 8})) << hair;
  }
}

}  // namespace
