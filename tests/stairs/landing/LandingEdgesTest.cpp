#include "stairs/landing/LandingEdges.h"

#include <gtest/gtest.h>

#include "fixtures/Loops.h"
#include "stairs/landing/RunIds.h"

namespace {
using RunEnd = LandingRiser::RunEnd;
constexpr ElementId third(3);

std::string show(const BoundaryRange& range) {
  std::string text;
  for (int i = 0; i < range.length; ++i) text += (i ? " " : "") + std::to_string(range.at(i));
  return text;
}
std::string show(const BoundaryCurveEnd& curve) {
  return std::to_string(curve.index) + (curve.end ? " end" : " start");
}

LandingRiser riserEdge(ElementId run, int from, int to, RunEnd::Enum end, int count = 4) {
  return {run, BoundaryRange::fromTo(from, to, count), end};
}

TEST(BoundaryRange, RunsPastTheLastCurve) {
  struct Case {
    int from, to;
    const char* curves;
  };
  for (const auto& [from, to, curves] :
       {Case{1, 2, "1 2"}, {3, 0, "3 0"}, {2, 2, "2"}, {0, 3, "0 1 2 3"}, {-1, -1, ""}, {1, 4, ""}})
    EXPECT_EQ(show(BoundaryRange::fromTo(from, to, 4)), curves);
  const BoundaryRange wrapped = BoundaryRange::fromTo(3, 0, 4);
  EXPECT_TRUE(wrapped.contains(0) && wrapped.contains(3));
  EXPECT_FALSE(wrapped.contains(1) || wrapped.contains(2));
}

TEST(BoundaryRange, BetweenTwoLieTheCurvesOfNeither) {
  const auto range = [](int from, int to) { return BoundaryRange::fromTo(from, to, 6); };
  EXPECT_EQ(show(range(0, 1).upTo(range(4, 4))), "2 3");
  EXPECT_EQ(show(range(4, 4).upTo(range(0, 1))), "5");
  EXPECT_EQ(show(range(0, 1).upTo(range(2, 3))), "") << "they touch";
  EXPECT_EQ(show(range(5, 0).upTo(range(5, 0))), "1 2 3 4") << "once around";
}

// A landing 4 wide and 2 deep. The lower run ends at its south edge, the upper one starts at its north edge; looking
// north, the west edge is the left one.
class StraightLanding : public testing::Test {
 protected:
  CurveLoop boundary = closedPolyline({{0, 0, 0}, {4, 0, 0}, {4, 2, 0}, {0, 2, 0}});  // south, east, north, west
  LandingEdges edges{&boundary,
                     {riserEdge(lower, 0, 0, RunEnd::ET_RunEnd), riserEdge(upper, 2, 2, RunEnd::ET_RunStart)}};
};

TEST_F(StraightLanding, KnowsTheSidesOfItsEdges) {
  EXPECT_EQ(edges.getSide(1), 1);
  EXPECT_EQ(edges.getSide(3), 0);
}

TEST_F(StraightLanding, KnowsWhatLiesBesideARiser) {
  struct Case {
    ElementId run;
    int side;
    const char *edges, *nearest, *riserEnd;
  };
  for (const auto& [run, side, all, nearest, riserEnd] : {Case{lower, 0, "3", "3 end", "0 start"},
                                                          {lower, 1, "1", "1 start", "0 end"},
                                                          {upper, 0, "3", "3 start", "2 end"},
                                                          {upper, 1, "1", "1 end", "2 start"}}) {
    const LandingRiser& riser = *edges.findRiser(run);
    EXPECT_EQ(show(edges.edgesBeside(riser, side)), all);
    EXPECT_EQ(show(edges.edgeBeside(riser, side)), nearest);
    EXPECT_EQ(show(edges.outermostRiserCurve(riser, side)), riserEnd);
  }
}

TEST(LandingEdges, RisersThatDisagreeMakeAnEdgeLeft) {
  const CurveLoop boundary = closedPolyline({{0, 0, 0}, {4, 0, 0}, {4, 2, 0}, {0, 2, 0}});
  const LandingEdges twoArrive(&boundary,
                               {riserEdge(lower, 0, 0, RunEnd::ET_RunEnd), riserEdge(upper, 2, 2, RunEnd::ET_RunEnd)});
  EXPECT_EQ(twoArrive.getSide(1), 0);
  EXPECT_EQ(LandingEdges(&boundary, {}).getSide(1), 1) << "without runs";
}

TEST(LandingEdges, OrderRisersAlongTheBoundary) {
  const CurveLoop boundary = closedPolyline({{0, 0, 0}, {4, 0, 0}, {4, 2, 0}, {2, 3, 0}, {0, 2, 0}, {0, 1, 0}});
  const LandingEdges edges(
      &boundary, {riserEdge(lower, 3, 3, RunEnd::ET_RunEnd, 6), riserEdge(upper, 1, 1, RunEnd::ET_RunStart, 6),
                  riserEdge(third, 5, 0, RunEnd::ET_RunEnd, 6)});
  std::vector<ElementId> runs;
  for (const LandingRiser* riser : edges.getOrderedRisers()) runs.push_back(riser->run);
  EXPECT_EQ(runs, (std::vector{third, upper, lower}));
}
}  // namespace
