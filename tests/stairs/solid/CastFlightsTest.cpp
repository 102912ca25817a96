// How deep the bodies of cast flights are whose treads taper or bend.
#include "Orbisk/SurfaceArea.h"
#include "fixtures/ShapedRuns.h"
#include "fixtures/Solids.h"
#include "stairs/run/winder/StairsWinderRunCell.h"
#include "stairs/solid/SolidHouse.h"

namespace {

class CastFlights : public ShapedRunsTest {
 protected:
  CastFlights() {
    edit([&] {
      for (const StairsType* other : document.all<StairsType>())
        if (other->getConstructionMethod() == StairsConstructionMethod::CastInPlace)
          stairs->changeTypeId(other->getId());
      stairs->setActualTreadDepth(1);
    });
  }
  StairsRunType& runType() { return *document.get<StairsRunType>(type().getRunTypeId()); }
  void makeStepped() {
    edit([&] { runType().setUndersideSurfaceType(StairsUndersideSurfaceType::Stepped); });
  }

  // Under the middle of each tread, from its top down.
  static std::vector<double> depthsOf(const StairsRun& run) {
    constexpr double above = 0.1, across = 0.46;  // beside the very middle, where faces may meet
    std::vector<double> depths;
    double height = run.getBottomElevation();
    for (const TreadContour& tread : run.getTreadContours()) {
      height += run.getActualRiserHeight();
      const XYZ front = tread.lower->getCurve(0)->evaluate(across, true),
                back = tread.upper->getCurve(0)->evaluate(across, true);
      depths.push_back(thicknessBelow({shapeOf(&run)}, atHeight((front + back) / 2, height + above),
                                      above + run.getTreadThickness()) -
                       above);
    }
    return depths;
  }
  static void expectWhole(const StairsRun& run) {
    EXPECT_EQ(bodyOf(run).numSolids(), 1);
    EXPECT_NEAR(computeTopArea(bodyOf(run)), computeTopArea(*run.getFillerGeom()), 1e-3);
  }
};

// Straight treads, a quarter turn about a post and straight ones again.
RunSketch drawAroundPost(double turn) {
  RunSketch sketch;
  const auto draw = [&](std::vector<XYZ> points, CurveLoop& lines) {
    for (XYZ& point : points) point = rotatePtAboutAxis(point, {}, zAxis, turn);
    const CurveLoop path = polyline(points);
    for (const auto& line : path.getCurveArray()) lines.appendCopy(*line);
  };
  draw({{0, 1.5, 0}, {4, 1.5, 0}, {4, 6, 0}}, sketch.boundaries);
  draw({{0, -1.5, 0}, {7, -1.5, 0}, {7, 6, 0}}, sketch.boundaries);
  for (const double x : {0, 1, 2, 3, 4}) draw({{x, 1.5, 0}, {x, -1.5, 0}}, sketch.risers);
  draw({{4, 1.5, 0}, {5.7, -1.5, 0}}, sketch.risers);
  draw({{4, 1.5, 0}, {7, -0.2, 0}}, sketch.risers);
  for (const double y : {1.5, 2.5, 3.5, 4.5}) draw({{4, y, 0}, {7, y, 0}}, sketch.risers);
  draw({{0, 0, 0}, {5.5, 0, 0}, {5.5, 4.5, 0}}, sketch.path);
  return sketch;
}

TEST_F(CastFlights, AreAsDeepUnderWindersAsUnderStraightTreadsWhenTheirBottomIsStepped) {
  makeStepped();
  const StairsRun& run = addSketched(drawAroundPost(0.7));
  expectWhole(run);
  const std::vector<double> depths = depthsOf(run);
  const double depth = runType().getTotalDepth() + run.getActualRiserHeight();
  for (std::size_t i = 2; i < depths.size(); ++i) EXPECT_NEAR(depths[i], depth, 1e-6) << i;
}

TEST_F(CastFlights, HaveASteppedBottomRoundTheFilletsOfAWinder) {
  makeStepped();
  for (const int numRisers : {16, 17, 20, 21})
    for (const double radius : {0.3, 0.59}) {
      StairsRun& run = addWinder(numRisers, 3, numRisers % 2 == 0, StairsWinderStyle::SinglePoint);
      edit([&] {
        StairsWinderPattern& pattern = *run.getWinderRunCellFW()->getWinderPatternForWrite();
        pattern.setHasFilletAtInnerCorner(&run, true);
        pattern.setFilletRadiusAtInnerCorner(&run, radius);
      });
      expectWhole(run);
      edit([&] { document.deleteElementAndChildren(run.getId()); });
    }
}

}  // namespace
