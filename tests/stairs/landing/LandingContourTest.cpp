#include "stairs/landing/LandingContour.h"

#include <gtest/gtest.h>

#include "Orbisk/GeomGenerator.h"
#include "fixtures/Loops.h"
#include "stairs/landing/RunIds.h"

namespace {
using RunEnd = LandingRiser::RunEnd;
constexpr ElementId elsewhere(3);

// South, east, north and west edge: tags 1 to 4.
const CurveLoop& rectangleEdges() {
  static const CurveLoop boundary = closedPolyline({{0, 0, 0}, {4, 0, 0}, {4, 2, 0}, {0, 2, 0}});
  return boundary;
}
LandingRiser riser(ElementId run, int from, int to, RunEnd::Enum end, bool isOfOtherStorey = false) {
  return {run, BoundaryRange::fromTo(from, to, 4), end, isOfOtherStorey};
}
LandingEdges straightLanding() {
  return {&rectangleEdges(), {riser(lower, 0, 0, RunEnd::ET_RunEnd), riser(upper, 2, 2, RunEnd::ET_RunStart)}};
}

std::string tags(const Owner<CurveLoop>& loop) {
  std::string text;
  for (int i = 0; loop && i < loop->numCurves(); ++i) text += std::to_string(loop->getCurve(i)->getId());
  return text.empty() ? "-" : text;
}
// Each item as "riser/edges @height".
std::string contour(const LandingEdges& edges) {
  std::string text;
  for (const auto& item : makeLandingContour(edges, 10, [](ElementId) { return 10.5; })) {
    char height[20];
    std::snprintf(height, sizeof height, " @%g  ", item.height);
    text += tags(item.riser) + "/" + tags(item.boundary) + height;
  }
  return text;
}

TEST(LandingContour, HasAnItemForEachRiser) {
  const LandingEdges alone(&rectangleEdges(), {});
  const LandingEdges atCorner(&rectangleEdges(), {riser(lower, 3, 0, RunEnd::ET_RunEnd)});
  const LandingEdges touching(&rectangleEdges(),
                              {riser(lower, 0, 0, RunEnd::ET_RunEnd), riser(upper, 1, 1, RunEnd::ET_RunStart)});
  const LandingEdges otherStorey(
      &rectangleEdges(), {riser(lower, 0, 0, RunEnd::ET_RunEnd), riser(elsewhere, 2, 2, RunEnd::ET_Invalid, true)});
  EXPECT_EQ(contour(alone), "-/1234 @0  ");
  EXPECT_EQ(contour(straightLanding()), "1/2 @10  3/4 @10.5  ");
  EXPECT_EQ(contour(atCorner), "41/23 @10  ");
  EXPECT_EQ(contour(touching), "1/- @10  2/34 @10.5  ");
  EXPECT_EQ(contour(otherStorey), "1/2 @10  3/4 @10  ");
}

// An outline whose curves were made from the edges with these tags; 0 is a line that closes a gap.
class LandingOutline {
 public:
  explicit LandingOutline(const std::vector<int>& madeFrom) {
    for (int tag : madeFrom) {
      auto curve = makeOwner<GLine>();
      const int number = m_loop.numCurves();
      curve->setId(static_cast<CurveId>(
          m_generator.updateForCurve(nullptr, tag ? CurveHist{16, tag, number} : CurveHist{17, 5, number})));
      m_loop.append(std::move(curve));
    }
  }
  // "x" for each wanted curve.
  std::string take(const LandingPart& part, Arr<ElementId>* runs = nullptr) const {
    std::string text;
    for (bool isWanted : findLandingPart(straightLanding(), part, m_loop, m_generator, runs))
      text += isWanted ? 'x' : '.';
    return text;
  }

 private:
  CurveLoop m_loop;
  LocalGeomGenerator m_generator;
};

TEST(LandingPart, TakesSidesWithTheGapsBesideThem) {
  const crs::Map<ElementId, bool> none{{lower, false}}, arriving{{lower, true}};
  const LandingOutline outline({1, 0, 2, 3, 4, 0, 0});  // south, gap, east, north, west, two gaps
  EXPECT_EQ(outline.take({true, false, false, none}), "....xxx");
  EXPECT_EQ(outline.take({false, true, false, none}), ".xx....");
  EXPECT_EQ(outline.take({false, false, true, arriving}), "x..x...");
  EXPECT_EQ(outline.take({false, false, false, none}), ".......");
  EXPECT_EQ(LandingOutline({}).take({true, true, true, none}), "");
}

TEST(LandingPart, NamesTheRunsOfItsRisers) {
  const crs::Map<ElementId, bool> arriving{{lower, true}}, unknown;
  const LandingOutline outline({1, 2, 3, 4});
  Arr<ElementId> runs;
  outline.take({true, true, true, arriving}, &runs);
  EXPECT_EQ(runs, (Arr<ElementId>{lower, {}, upper, {}}));
  takeWarnings();
  EXPECT_EQ(outline.take({true, true, true, unknown}), ".xxx");
  EXPECT_EQ(takeWarnings(), std::vector<std::string>{"where is the run?"});
}
}  // namespace
