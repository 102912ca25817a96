#include "Paths.h"
#include "railing/host/LiftedRisers.h"
#include "railing/host/SweepPathPieces.h"
#include "sweep/StairsElevationEngine.h"
#include "sweep/StairsSweepPath.h"

namespace {

// Four feet wide: it rises by 1 to x = 10, is level to x = 15, and rises by 1 to x = 25.
struct RampWithLanding : StairsElevationData {
  static constexpr std::array<double, 4> lines{0, 10, 15, 25};
  RampWithLanding() {
    m_riserElevations = {0, 1, 1, 2};
    m_realRiserFlags.assign(4, true);
    m_ramp = {5, [this](const XYZ& point, int tread) {
                const double slope =
                    (m_riserElevations[tread + 1] - m_riserElevations[tread]) / (lines[tread + 1] - lines[tread]);
                return SurfaceHeight{m_riserElevations[tread] + slope * (point.x - lines[tread]), std::atan(slope)};
              }};
  }
  Err computeTreadOutlines(std::vector<TreadOutline>& treads) const override {
    for (int i = 0; i < 3; ++i)
      treads.push_back(
          {owned(closedPolyline({{lines[i], 4, 0}, {lines[i], 0, 0}, {lines[i + 1], 0, 0}, {lines[i + 1], 4, 0}})),
           {i, -1, i + 1, -1}});
    return ErrCode::ok;
  }
};

TEST(RampHeightsTest, SegmentsTakeTheSlopeUnderThem) {
  const RampWithLanding ramp;
  StairsSweepPath path;
  const CurveLoop sketch = polyline({{0, 0, 0}, {4, 0, 0}, {6, 0, 0}, {10, 0, 0}, {15, 0, 0}, {28, 0, 0}, {28, 9, 0}});
  path.appendCurveLoop(sketch);
  StairsElevationEngine engine(path, &ramp);
  const std::array<double, 5> heights{0, 0.4, 0.6, 1, 1};
  for (int i = 0; i < 4; ++i) {
    engine.computeSegmentHeights(*path.getSegments()[i], i);
    EXPECT_NEAR(path.getSegments()[i]->getHeight(0), heights[i], 1e-9);
    EXPECT_NEAR(path.getSegments()[i]->getHeight(1), heights[i + 1], 1e-9);
  }
  EXPECT_FALSE(engine.isSplitNeeded());
  EXPECT_NEAR(engine.getHeightAtPoint({20, 2, 0}, {0, 5})->elevation, 1.5, 1e-9);
  EXPECT_FALSE(engine.getHeightAtPoint({20, 2, 0}, {0, 1}));

  RailingSweepPath pieces;
  for (const int i : {4, 5})
    appendLiftedSegment(pieces, *sketch.getCurve(i), engine.computeHeightLine(*sketch.getCurve(i), i), i);
  pieces.fillMissingProjections();
  EXPECT_EQ(show(pieces.getSegment(0)->getProjectedCurve()), "(15,0,1)-(25,0,2)-(28,0,2)");
  EXPECT_EQ(show(pieces.getSegment(1)->getProjectedCurve()), "(28,0,2)-(28,9,2)");
}

TEST(RampHeightsTest, ACurveOverOneRiserLineHasTheHeightsUnderItsEnds) {
  const RampWithLanding ramp;
  struct {
    double from, to;
    std::array<double, 2> heights;
  } const cases[] = {{3, 12, {0.3, 1}},  {12, 20, {1, 1.5}}, {17, 28, {1.2, 2}}, {-2, 5, {0, 0.5}},
                     {20, 13, {1.5, 1}}, {10, 12, {1, 1}},   {3, 10, {0.3, 1}},  {25, 28, {2, 2}}};
  for (const auto& [from, to, heights] : cases) {
    StairsSweepPath path;
    path.appendCurveLoop(polyline({{from, 2, 0}, {to, 2, 0}}));
    StairsElevationEngine engine(path, &ramp);
    engine.computeSegmentHeights(*path.getSegments()[0], 0);
    for (const int end : {0, 1})
      EXPECT_NEAR(path.getSegments()[0]->getHeight(end), heights[end], 1e-9) << "from " << from << " to " << to;
  }
}

TEST(RampHeightsTest, TheCurvesOfARiserShareItsRise) {
  const CurveLoop riser = polyline({{0, 0, 9}, {1, 0, 9}, {5, 0, 9}, {5, 1, 9}});
  EXPECT_EQ(show(makeSlopedRiserCurveLoop(&riser, 1, 1.6)), "(0,0,1)-(1,0,1.2)-(5,0,1.4)-(5,1,1.6)");
  EXPECT_EQ(show(makeRiserCurveLoopAtElevation(&riser, 2)), "(0,0,2)-(1,0,2)-(5,0,2)-(5,1,2)");
}

}  // namespace
