// How deep the bodies of cast flights are whose treads taper or bend.
#include <span>

#include "Orbisk/SurfaceArea.h"
#include "TolvaneDB/ADocWarnings.h"
#include "fixtures/ShapedRuns.h"
#include "fixtures/Solids.h"
#include "layout/winder/WinderUndersideMesh.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/landing/StairsLandingType.h"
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

// Straight treads, a quarter turn about a post and straight ones again. With `further` it turns on about the post by
// one more tread of that angle.
RunSketch drawAroundPost(double turn, double further = 0, bool turnsRight = false) {
  RunSketch sketch;
  const auto draw = [&](std::vector<XYZ> points, CurveLoop& lines) {
    for (XYZ& point : points) {
      point = rotatePtAboutAxis(point, {}, zAxis, turn);
      if (turnsRight) point.y = -point.y;
    }
    const CurveLoop path = polyline(points);
    for (const auto& line : path.getCurveArray()) lines.appendCopy(*line);
  };
  const XYZ post(4, 1.5, 0);
  const auto behind = [&](double x, double y) { return rotatePtAboutAxis({x, y, 0}, post, zAxis, further); };
  draw({{0, 1.5, 0}, post, behind(4, 6)}, sketch.boundaries);
  std::vector<XYZ> outer{{0, -1.5, 0}, {7, -1.5, 0}, {7, 1.5, 0}, behind(7, 1.5), behind(7, 6)};
  if (further == 0) outer.erase(outer.begin() + 2, outer.begin() + 4);
  draw(outer, sketch.boundaries);
  for (const double x : {0, 1, 2, 3, 4}) draw({{x, 1.5, 0}, {x, -1.5, 0}}, sketch.risers);
  draw({{4, 1.5, 0}, {5.7, -1.5, 0}}, sketch.risers);
  draw({{4, 1.5, 0}, {7, -0.2, 0}}, sketch.risers);
  if (further > 0) draw({post, {7, 1.5, 0}}, sketch.risers);
  for (const double y : {1.5, 2.5, 3.5, 4.5}) draw({behind(4, y), behind(7, y)}, sketch.risers);
  draw({{0, 0, 0}, {5.5, 0, 0}, behind(5.5, 4.5)}, sketch.path);
  return sketch;
}

TEST_F(CastFlights, AreAsDeepUnderWindersAboutAPostAsUnderStraightTreads) {
  const double riser = stairs->getActualRiserHeight();
  const double waist = runType().getTreadThickness() + runType().getStructuralDepth() * std::hypot(1, riser);
  for (const double turn : {0., 2., pi}) {
    const StairsRun& run = addSketched(drawAroundPost(turn));
    expectWhole(run);
    const std::vector<double> depths = depthsOf(run);
    for (std::size_t i = 1; i < depths.size(); ++i) EXPECT_NEAR(depths[i], waist + riser / 2, 0.12) << turn << " " << i;
    edit([&] { document.deleteElementAndChildren(run.getId()); });
  }
}

// The underside is made of planes, which meet the round side only at the riser lines.
TEST_F(CastFlights, ReachOutToARoundSideOfWinders) {
  const XYZ post(4, 1.5, 0);
  RunSketch sketch{.boundaries = polyline({{0, 1.5, 0}, post, {4, 6, 0}}),
                   .path = polyline({{0, 0, 0}, {5.5, 0, 0}, {5.5, 4.5, 0}})};
  sketch.boundaries.append(makeOwner<GLine>(XYZ(0, -1.5, 0), XYZ(4, -1.5, 0)));
  sketch.boundaries.append(levelArc(post, 3, -pi / 2, 0));
  sketch.boundaries.append(makeOwner<GLine>(XYZ(7, 1.5, 0), XYZ(7, 6, 0)));
  for (const double x : {0, 1, 2, 3}) sketch.risers.append(makeOwner<GLine>(XYZ(x, 1.5, 0), XYZ(x, -1.5, 0)));
  for (const double angle : {-pi / 2, -pi / 3, -pi / 6, 0.})
    sketch.risers.append(makeOwner<GLine>(post, post + XYZ(std::cos(angle), std::sin(angle), 0) * 3));
  for (const double y : {2.5, 3.5, 4.5}) sketch.risers.append(makeOwner<GLine>(XYZ(4, y, 0), XYZ(7, y, 0)));
  expectWhole(addSketched(sketch));
}

// The first step of the body then hangs under the third tread.
TEST_F(CastFlights, ReachUpToTheirTreadsHoweverDeepTheirStepsAre) {
  makeStepped();
  edit([&] { runType().setStructuralDepth(2.3); });
  const StairsRun& run = addRun({}, {9, 0, 0});
  expectWhole(run);
  EXPECT_NEAR(bodyOf(run).computeBBox()->getMax().z, run.getFillerGeom()->computeBBox()->getMax().z, 1e-6);
}

// A drawn flight keeps its treads whatever depth the stairs asks for.
TEST_F(CastFlights, KeepTheirStepsWhenTheStairsAsksForNextToNoTreadDepth) {
  makeStepped();
  const StairsRun& run = addSketched(drawAroundPost(0.7));
  const double volume = volumeOf(bodyOf(run));
  edit([&] {
    stairs->setActualTreadDepth(1e-10);
    runType().setStructuralDepth(runType().getStructuralDepth() + 1e-5);
  });
  EXPECT_NEAR(volumeOf(bodyOf(run)), volume, 0.01);
}

// The run then knows its sides from the top down.
TEST_F(CastFlights, AreTheSameWhicheverSideIsDrawnFirst) {
  RunSketch sketch = drawAroundPost(0.7);
  const StairsRun& run = addSketched(sketch);
  const double volume = volumeOf(bodyOf(run));
  edit([&] { document.deleteElementAndChildren(run.getId()); });
  OwnerArr<GCurve>& boundaries = sketch.boundaries.getCurveArray();
  std::ranges::rotate(boundaries, boundaries.begin() + 2);
  const StairsRun& other = addSketched(sketch);
  expectWhole(other);
  EXPECT_NEAR(volumeOf(bodyOf(other)), volume, 1e-3);
}

// Six treads whose risers bend up the stairs by `rise` and begin further up on the left by `skew`.
RunSketch drawHollow(double width, double rise, double skew) {
  RunSketch sketch{.path = polyline({{skew / 2 + rise, 0, 0}, {skew / 2 + rise + 6, 0, 0}})};
  const XYZ left(skew, width / 2, 0), right(0, -width / 2, 0), middle(skew / 2 + rise, 0, 0), ahead(1, 0, 0);
  for (const XYZ& side : {left, right}) sketch.boundaries.append(makeOwner<GLine>(side, side + ahead * 6));
  for (int i = 0; i <= 6; ++i)
    sketch.risers.append(
        rise > 0 ? Owner<GCurve>(GArc::create3PntArc(left + ahead * i, middle + ahead * i, right + ahead * i))
                 : makeOwner<GLine>(left + ahead * i, right + ahead * i));
  return sketch;
}

TEST_F(CastFlights, AreAsDeepUnderBentRisersAsUnderStraightOnes) {
  std::vector<double> straight;
  for (const double rise : {0., 0.5, 1.5}) {
    const StairsRun& run = addSketched(drawHollow(5, rise, 0));
    expectWhole(run);
    const std::vector<double> depths = depthsOf(run);
    if (straight.empty()) straight = depths;
    for (std::size_t i = 0; i < depths.size(); ++i) EXPECT_NEAR(depths[i], straight[i], 0.02) << rise << " " << i;
    edit([&] { document.deleteElementAndChildren(run.getId()); });
  }
}

TEST_F(CastFlights, AreWholeAndEquallyDeepRoundAPlatformOfAnyShape) {
  std::vector<double> depths;  // on an average
  for (const std::optional<double> radius : {std::optional<double>(), std::optional(0.), std::optional(0.7)})
    for (const double left : {1., 3., 6., 9.})  // the shortest ends before the slope would reach the top
      for (const double right : {0., 6.}) {
        SCOPED_TRACE(testing::Message() << radius.value_or(-1) << " " << left << " " << right);
        const StairsRun& run = addSketched(RunSketch::aboutPlatform(left, 10, right, radius));
        expectWhole(run);
        depths.push_back(volumeOf(bodyOf(run)) / computeTopArea(bodyOf(run)));
        edit([&] { document.deleteElementAndChildren(run.getId()); });
      }
  const auto [least, most] = std::ranges::minmax(depths);
  EXPECT_NEAR(least, most, 0.02);
}

TEST_F(CastFlights, MayHaveASteppedBottomThatIsDeeperThanTheirCornersAreRound) {
  makeStepped();
  edit([&] { runType().setStructuralDepth(0.5); });
  for (const double radius : {0.05, 0.3, 0.7}) {
    SCOPED_TRACE(radius);
    const StairsRun& run = addSketched(RunSketch::aboutPlatform(6, 10, 6, radius));
    expectWhole(run);
    edit([&] { document.deleteElementAndChildren(run.getId()); });
  }
}

// Where the blocks end: beside a riser that changes into an arc the kernel would meet faces that nearly fall together.
TEST_F(CastFlights, HaveTheCornersOfTheirUndersideOnTheRisers) {
  for (const std::optional<double> radius : {std::optional<double>(), std::optional(0.7), std::optional(2.)}) {
    const RunSketch sketch = RunSketch::aboutPlatform(6, 10, 4, radius);
    const StairsRun& run = addSketched(sketch);
    Arr<UndersideRow> rows;
    ASSERT_EQ(
        sampleWinderUnderside(run.getCompatibleCrvInfo(), {.riserHeight = 0.5, .slope = 0.5, .risersOnly = true}, rows),
        ErrCode::ok);
    ASSERT_EQ(rows.count(), 5 + 2);  // and one beyond each end
    for (int row = 1; row <= 5; ++row)
      for (const XYZ& point : std::span(rows[row].points).subspan(1, rows[row].points.size() - 2)) {
        double distance = 1e300;
        for (const Owner<GCurve>& riser : sketch.risers.getCurveArray())
          distance = std::min(distance, riser->closestPoint(atHeight(point, 0), true).distance);
        EXPECT_LT(distance, 1e-7) << radius.value_or(-1) << " " << row;
      }
    edit([&] { document.deleteElementAndChildren(run.getId()); });
  }
}

// There a platform begins, however its depth compares with that of the flight.
TEST_F(CastFlights, HaveAnUndersideThatPassesThroughThatOfTheirPlatform) {
  const StairsRun& run = addSketched(RunSketch::aboutPlatform(6, 10, 4, 2));
  constexpr double riserHeight = 0.5, top = 4 * riserHeight;
  for (const double above : {top + 0.1, top + 0.4}) {
    Arr<UndersideRow> rows;
    ASSERT_EQ(
        sampleWinderUnderside(run.getCompatibleCrvInfo(),
                              {.riserHeight = riserHeight, .slope = 0.5, .risersOnly = true, .above = above}, rows),
        ErrCode::ok);
    for (const XYZ& point : rows.back().points) EXPECT_GT(point.z, above + 0.1) << above;
  }
}

TEST_F(CastFlights, AreWholeWhereRisersLeaveTheirSidesAtAnAcuteAngle) {
  for (const bool isStepped : {false, true}) {
    if (isStepped) makeStepped();
    for (const double skew : {0., 0.8}) {
      const StairsRun& run = addSketched(drawHollow(4, 1.5, skew));
      expectWhole(run);
      edit([&] { document.deleteElementAndChildren(run.getId()); });
    }
  }
}

TEST_F(CastFlights, KeepTheirDepthWhenAWinderBecomesASketchAndIsFlipped) {
  for (const int numRisers : {16, 18, 20})
    for (const int numLegs : {2, 3}) {
      StairsRun& run = addWinder(numRisers, numLegs, false, StairsWinderStyle::SinglePoint);
      const double volume = volumeOf(bodyOf(run));
      edit([&] { run.convertToSketched(&document); });
      expectWhole(run);
      EXPECT_NEAR(volumeOf(bodyOf(run)), volume, 0.05 * volume) << numRisers;
      edit([&] { run.flip(); });
      expectWhole(run);
      EXPECT_NEAR(volumeOf(bodyOf(run)), volume, 0.05 * volume) << numRisers;
      edit([&] { document.deleteElementAndChildren(run.getId()); });
    }
}

// Where risers lean, the kernel would take seconds for it in one piece.
TEST_F(CastFlights, KeepTheirBodyWhenASpiralWithLeaningRisersBecomesASketch) {
  edit([&] { runType().setRiserIsSlanted(true); });
  for (const double angle : {4.25, -5.}) {
    StairsRun& run = addSpiral(4, angle);
    const double volume = volumeOf(bodyOf(run));
    edit([&] { run.convertToSketched(&document); });
    expectWhole(run);
    EXPECT_NEAR(volumeOf(bodyOf(run)), volume, 0.02 * volume) << angle;
    edit([&] { document.deleteElementAndChildren(run.getId()); });
  }
}

// A corner of the outer side lies farther out than the risers beside it.
TEST_F(CastFlights, AreWholeAboutASquareNewel) {
  constexpr double inner = 0.3, outer = 3.3;
  const auto onSquare = [](double half, double angle) {
    return XYZ(std::cos(angle), std::sin(angle), 0) * (half / std::max(std::abs(std::cos(angle)), std::sin(angle)));
  };
  for (const bool isSlanted : {false, true}) {
    edit([&] { runType().setRiserIsSlanted(isSlanted); });
    for (const int winders : {4, 6, 10}) {
      SCOPED_TRACE(winders);
      const double middle = (inner + outer) / 2;
      const auto around = [](double half) {
        return polyline({{half, 0, 0}, {half, half, 0}, {-half, half, 0}, {-half, 0, 0}});
      };
      RunSketch sketch{.path = around(middle)};
      for (const CurveLoop& side : {around(inner), around(outer)})
        for (const Owner<GCurve>& line : side.getCurveArray()) sketch.boundaries.appendCopy(*line);
      for (int i = 0; i <= winders; ++i) {
        const double angle = pi * i / winders;
        sketch.risers.append(makeOwner<GLine>(onSquare(inner, angle), onSquare(outer, angle)));
      }
      expectWhole(addSketched(sketch));
    }
  }
}

// Of the amphitheatre, which has no straight line across.
TEST_F(CastFlights, AreWholeBetweenConcentricRisers) {
  constexpr double half = 0.8, inner = 4, outer = 9;
  const auto at = [](double radius, double angle) {
    return XYZ(radius * std::cos(angle), radius * std::sin(angle), 0);
  };
  RunSketch sketch{.path = polyline({at(inner, 0), at(outer, 0)})};
  for (const double side : {half, -half}) sketch.boundaries.append(makeOwner<GLine>(at(inner, side), at(outer, side)));
  for (double radius = inner; radius <= outer; ++radius)
    sketch.risers.append(GArc::create3PntArc(at(radius, half), at(radius, 0), at(radius, -half)));
  const StairsRun& run = addSketched(sketch);
  expectWhole(run);
  EXPECT_NEAR(volumeOf(bodyOf(run)), 41, 1);
}

TEST_F(CastFlights, AreAsDeepUnderWindersAsUnderStraightTreadsWhenTheirBottomIsStepped) {
  makeStepped();
  const StairsRun& run = addSketched(drawAroundPost(0.7));
  expectWhole(run);
  const std::vector<double> depths = depthsOf(run);
  const double depth = runType().getTotalDepth() + run.getActualRiserHeight();
  for (std::size_t i = 2; i < depths.size(); ++i) EXPECT_NEAR(depths[i], depth, 1e-6) << i;
}

// Behind the post the side then leads back past the risers that end there.
TEST_F(CastFlights, AreMadeWhereTheyTurnSharplyAboutAPost) {
  makeStepped();
  for (const double further : {0.2, 0.6})
    for (const bool turnsRight : {false, true}) {
      const StairsRun& run = addSketched(drawAroundPost(0.7, further, turnsRight));
      expectWhole(run);
      edit([&] { document.deleteElementAndChildren(run.getId()); });
    }
}

// The treads before the turn may begin next to each other on its inner side, far from the corner.
TEST_F(CastFlights, AreMadeOnAWinderWithSlenderTreadsBeforeItsCorner) {
  const struct {
    double turn;  // in degrees
    int treadsBefore, treadsBehind;
  } cases[] = {{90, 4, 3}, {95, 5, 3}, {95, 5, 7}, {100, 6, 4}};
  for (const auto& [turn, before, behind] : cases)
    for (const double side : {1., -1.}) {
      const XYZ corner(0, before, 0), ahead(side * std::sin(turn * pi / 180), std::cos(turn * pi / 180), 0);
      OwnerArr<GCurve> legs = polyline({{}, corner, corner + ahead * behind}).relinquishCurves();
      StairsRun* run = nullptr;
      edit([&] {
        run = StairsRun::CreateWinderRun(&document, stairs->getId(), legs, Justification::Center,
                                         StairsWinderStyle::SinglePoint, false, false);
      });
      const auto expectAlmostWhole = [&] {
        EXPECT_EQ(bodyOf(*run).numSolids(), 1);
        const double area = computeTopArea(*run->getFillerGeom());
        EXPECT_NEAR(computeTopArea(bodyOf(*run)), area, 0.005 * area);
      };
      expectAlmostWhole();
      edit([&] { run->convertToSketched(&document); });
      edit([&] { run->flip(); });  // then they come after it
      expectAlmostWhole();
      edit([&] { document.deleteElementAndChildren(run->getId()); });
    }
}

// Where the landing goes on below its steps.
TEST_F(CastFlights, AreAsDeepUnderTheFirstStepOfASpiralAsUnderTheNext) {
  makeStepped();
  const ElementId lower = addRun({3, -9, 0}, {3, -4, 0}).getId();
  const StairsRun& spiral = addSpiral(3, 1.5, Justification::Center, document.get<StairsRun>(lower)->getTopElevation());
  edit([&] { StairsLanding::createAutomaticLanding(&document, lower, spiral.getId()); });
  const std::vector<double> depths = depthsOf(spiral);
  EXPECT_NEAR(depths[0], depths[1], 1e-6);
}

TEST_F(CastFlights, HaveTheirUndersideGoOnInAThickerLanding) {
  edit([&] {
    runType().setStructuralDepth(0.2);
    document.get<StairsLandingType>(type().getLandingTypeId())->setThickness(1.6);
  });
  const StairsRun& lower = addRun({-9, 0, 0}, {-4, 0, 0});
  const double height = lower.getTopElevation();
  const StairsRun& upper = addRun({0, 0, height}, {5, 0, height});
  ElementId landing;
  edit([&] { landing = StairsLanding::createAutomaticLanding(&document, lower.getId(), upper.getId()).front(); });
  const auto undersideAt = [&](ElementId body, double x) {
    return shapeOf(document.getElement(body))->firstHit({x, 0.3, 0}, zAxis, 1e-6)->second;
  };
  for (const double x : {-0.3, -1., -1.7})
    EXPECT_NEAR(undersideAt(landing, x), undersideAt(upper.getId(), 2) + (x - 2) * upper.getActualRiserHeight(), 1e-6);
  EXPECT_NEAR(undersideAt(lower.getId(), -4.2), undersideAt(landing, -3.8), 1e-6)
      << "there it goes on below the flight";
}

// Whose nosing hangs over farther than those of the flight.
TEST_F(CastFlights, ReachTheBodyOfALandingThatHasItsOwnTread) {
  const StairsRun& run = addRun({}, {5, 0, 0});
  const StairsRun& next = addRunAfter(run, 4, 5);
  edit([&] {
    StairsLanding::createAutomaticLanding(&document, run.getId(), next.getId());
    auto& landingType = *document.get<StairsLandingType>(type().getLandingTypeId());
    landingType.setUseSameTriserAsRun(false);
    landingType.setNosingLength(runType().getNosingLength() + 0.2);
  });
  const StairsLanding& landing = *document.all<StairsLanding>()[0];
  EXPECT_TRUE(touch(shapeOf(&run), shapeOf(&landing)));
  EXPECT_TRUE(touch(shapeOf(&landing), shapeOf(&next)));
}

// Of the landing's filler a strip lies under the run above it, where only a cast run would claim it.
TEST(CastLandingsBetweenAssembledRuns, AreWhole) {
  SolidHouse house(backOnTheLeft, StairsConstructionMethod::Assembled);
  const auto types = house.document.all<StairsLandingType>();
  const auto cast =
      std::ranges::find_if(types, [](const StairsLandingType* type) { return type->getHasMonolithicSupport(); });
  ASSERT_NE(cast, types.end());
  house.change([&] { house.type().setLandingTypeId((*cast)->getId()); });
  EXPECT_GT(volumeOf(bodyOf(house.landing(0))), 0);
  const ADocWarnings* warnings = ADocWarnings::get(&house.document);
  EXPECT_TRUE(!warnings || warnings->getKept().getAll().empty());
}

// What is cast under a tread goes on behind it, here to a hair beyond the place where the side bends.
TEST_F(CastFlights, HaveNoCrumbWhereAStepEndsNextToABendOfItsSide) {
  makeStepped();
  const auto addBentAt = [&](double bend) -> const StairsRun& {
    const auto onLeft = [&](double x) { return XYZ(x, 2 + 0.1 * std::max(0., x - bend), 0); };
    RunSketch sketch{.boundaries = polyline({onLeft(0), onLeft(bend), onLeft(6)}), .path = polyline({{}, {6, 0, 0}})};
    sketch.boundaries.append(makeOwner<GLine>(XYZ(0, -2, 0), XYZ(6, -2, 0)));
    for (int x = 0; x <= 6; ++x) sketch.risers.append(makeOwner<GLine>(onLeft(x), XYZ(x, -2, 0)));
    return addSketched(std::move(sketch));
  };
  const auto edgesOf = [](const StairsRun& run) {
    OwnerArr<GCurve> edges;
    for (const Face* face : bodyOf(run).getFaces())
      for (const Owner<CurveLoop>& loop : face->getEdgeLoopsAsCurveLoops())
        for (const Owner<GCurve>& edge : loop->getCurveArray()) edges.append(edge->copy());
    return edges;
  };
  double stepEnd = 0;
  for (const Owner<GCurve>& edge : edgesOf(addBentAt(1.5)))
    if (const double x = edge->getEnd(0).x; x > 3.1 && x < 3.9) stepEnd = x;
  ASSERT_GT(stepEnd, 0);
  const StairsRun& run = addBentAt(stepEnd - 0.001);
  expectWhole(run);
  for (const Owner<GCurve>& edge : edgesOf(run)) EXPECT_FALSE(edge->isTooShort());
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
