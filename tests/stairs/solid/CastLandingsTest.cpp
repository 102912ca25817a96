// Cast bodies of runs and landings in all angles and thicknesses: they lie under all treads and are one mass.
#include "Orbisk/RayHit.h"
#include "Orbisk/SurfaceArea.h"
#include "TolvaneDB/ADocWarnings.h"
#include "fixtures/ShapedRuns.h"
#include "frame/StairsRailsWarningsTable.h"
#include "stairs/solid/SolidHouse.h"

namespace {

struct CastCase {
  const char* name;
  double turn = 0;      // to the left, in degrees
  double distance = 3;  // between the runs, or of each from the inner corner
  double thickness = 0.5, depth = 0.5;
  bool isSlanted = false, meetsWithTreads = false;
  StairsConstructionMethod::Enum method = StairsConstructionMethod::CastInPlace;
};
void PrintTo(const CastCase& test, std::ostream* out) { *out << test.name; }

class CastBodies : public ShapedRunsTest {
 protected:
  void cast(const CastCase& test) {
    edit([&] {
      for (const StairsType* type : document.all<StairsType>())
        if (type->getConstructionMethod() == test.method) stairs->changeTypeId(type->getId());
      type().setMinRunWidth(3);
      type().setMinTreadDepth(1);
      stairs->setDesiredNumberOfRisers(20);
      stairs->setActualTreadDepth(1);
      auto& runType = *document.get<StairsRunType>(type().getRunTypeId());
      runType.setStructuralDepth(test.depth);
      runType.setRiserIsSlanted(test.isSlanted);
      document.get<StairsLandingType>(type().getLandingTypeId())->setThickness(test.thickness);
    });
  }
  void makeStepped() {
    document.get<StairsRunType>(type().getRunTypeId())->setUndersideSurfaceType(StairsUndersideSurfaceType::Stepped);
  }
  void expectOneMassUnderAllTreads() const {
    Geometry mass;
    for (ElementId id : stairs->getStairsRunsAndLandings()) {
      const auto& component = *document.get<StairsRunAndLanding>(id);
      EXPECT_NEAR(computeTopArea(bodyOf(component)), computeTopArea(*component.getFillerGeom()), 1e-6)
          << (component.isRun() ? "run" : "landing");
      EXPECT_EQ(bodyOf(component).numSolids(), 1);
      ASSERT_EQ(booleanSolidsCopySecondOperand(mass, bodyOf(component), BooleanKind::Union), ErrCode::ok);
    }
    EXPECT_EQ(mass.numSolids(), 1);
  }
};

class CastLandings : public CastBodies, public testing::WithParamInterface<CastCase> {};

TEST_P(CastLandings, AreOneMassWithTheirRunsUnderAllTreads) {
  const CastCase& test = GetParam();
  cast(test);
  const double angle = test.turn * pi / 180;
  const XYZ ahead(std::cos(angle), std::sin(angle), 0), left = vecCross(zAxis, ahead);
  const XYZ start = test.turn == 0     ? XYZ(9 + test.distance, 0, 5)
                    : test.turn == 180 ? XYZ(9, 3 + test.distance, 5)
                                       : XYZ(9 + test.distance, 1.5, 5) + ahead * test.distance - left * 1.5;
  StairsRun &lower = addRun({}, {9, 0, 0}), &upper = addRun(start, start + ahead * 9);
  edit([&] { StairsLanding::createAutomaticLanding(&document, lower.getId(), upper.getId()); });
  if (test.meetsWithTreads) edit([&] { lower.setEndWithRiser(false); });
  if (test.meetsWithTreads) edit([&] { upper.setBeginWithRiser(false); });
  expectOneMassUnderAllTreads();
}

TEST_F(CastBodies, ASpiralMeetsItsLanding) {
  cast({"Spiral"});
  const StairsRun &spiral = addSpiral(4, 1.25), &upper = addRunAfter(spiral, 3, 9);
  edit([&] { StairsLanding::createAutomaticLanding(&document, spiral.getId(), upper.getId()); });
  expectOneMassUnderAllTreads();
  edit([&] { document.get<StairsLandingType>(type().getLandingTypeId())->setThickness(2); });
  expectOneMassUnderAllTreads();
}

// With wells of any width between them; their undersides rise from one line.
TEST_F(CastBodies, TwoRoundFlightsMeetTheSameLanding) {
  cast({"Round flights"});
  constexpr double radius = 6;
  const double angle = 5 * 2 * std::asin(0.5 / radius);
  for (const bool isAbove : {false, true})
    for (const double well : {0., 1.}) {
      const double middle = well / 2 + 1.5, side = middle + 1.5, back = isAbove ? -5 : 5;
      const double riserHeight = stairs->getActualRiserHeight();
      const auto add = [&](double centre, double start, bool isClockwise) {
        StairsRun* run = nullptr;
        edit([&] {
          run = StairsRun::createSpiralRun(&document, stairs->getId(), {centre, 0, isAbove ? 6 * riserHeight : 0},
                                           radius, start, angle * (1 + 1e-9), isClockwise, Justification::Center);
        });
        return run;
      };
      const CurveLoop outline = closedPolyline({{-side, 0, 0}, {side, 0, 0}, {side, back, 0}, {-side, back, 0}});
      const auto addLanding = [&] {
        edit([&] { StairsLanding::createSketchedLanding(&document, stairs->getId(), &outline, 6 * riserHeight); });
      };
      if (isAbove) addLanding();
      StairsRun* left = add(-middle - radius, isAbove ? 0 : twoPi - angle, false);
      if (isAbove) edit([&] { EXPECT_EQ(left->convertToSketched(&document), ErrCode::ok); });
      add(middle + radius, isAbove ? pi : pi + angle, true);
      if (!isAbove) addLanding();
      EXPECT_EQ(stairs->getStairsLandings().count(), 1);
      expectOneMassUnderAllTreads();
      edit([&] {
        for (ElementId id : ElementIdSet(stairs->getStairsRunsAndLandings())) document.deleteElementAndChildren(id);
      });
    }
}

// It is as level below as the landing, which lies a riser lower or higher.
TEST_F(CastBodies, ADeepTreadOfADrawnFlightHangsOnTheLandingBesideIt) {
  RunSketch sketch;
  for (const double y : {1.5, -1.5}) sketch.boundaries.append(makeOwner<GLine>(XYZ(0, y, 0), XYZ(7, y, 0)));
  for (const double x : {0, 2, 3, 4, 5, 7}) sketch.risers.append(makeOwner<GLine>(XYZ(x, 1.5, 0), XYZ(x, -1.5, 0)));
  sketch.path = polyline({{0, 0, 0}, {7, 0, 0}});
  cast({"deep treads"});
  const StairsRun &lower = addRun({-9, 0, 0}, {-3, 0, 0}), &drawn = addSketched(sketch, lower.getTopElevation());
  const double top = drawn.getTopElevation();
  const StairsRun& upper = addRun({10, 0, top}, {14, 0, top});
  edit([&] {
    StairsLanding::createAutomaticLanding(&document, lower.getId(), drawn.getId());
    StairsLanding::createAutomaticLanding(&document, drawn.getId(), upper.getId());
  });
  expectOneMassUnderAllTreads();
  cast({.name = "thinner than a riser is high", .thickness = 0.25, .depth = 0.25});
  expectOneMassUnderAllTreads();
}

// Its last step goes on behind its riser, where the landing is wider than its underside.
TEST_F(CastBodies, ADrawnFlightIsWholeBeforeALandingThatWidensAtOnce) {
  RunSketch sketch;
  for (const double y : {1.5, -1.5}) sketch.boundaries.append(makeOwner<GLine>(XYZ(0, y, 0), XYZ(4, y, 0)));
  for (const double x : {0, 1, 2, 3, 4})
    sketch.risers.append(makeOwner<GLine>(XYZ(x, 1.5, 0), XYZ(x == 2 ? 2.2 : x, -1.5, 0)));
  sketch.path = polyline({{0, 0, 0}, {4, 0, 0}});
  cast({"drawn"});
  edit([&] {
    auto& runType = *document.get<StairsRunType>(type().getRunTypeId());
    runType.setHasTread(true);
    runType.setHasRiser(true);
    runType.setRiserThickness(0.15);
  });
  const StairsRun& run = addSketched(sketch);
  const CurveLoop outline = closedPolyline({{4, 1.5, 0}, {4, -1.5, 0}, {8, -1.5, 0}, {8, 2.5, 0}, {4.5, 2.5, 0}});
  edit([&] {
    StairsLanding::createSketchedLanding(&document, stairs->getId(), &outline, run.getRelativeTopElevation());
  });
  const ADocWarnings* warnings = ADocWarnings::get(&document);
  EXPECT_FALSE(warnings && warnings->getKept().contains(BasicWarning(run.getId(), BasicWarningType::MonolithicBody)));
}

// It winds round a thin post, and passes over the landing a turn later.
TEST_F(CastBodies, ALandingBeforeALongSpiralStaysWhenTheFlightBelowIsDeleted) {
  cast({.name = "precast", .method = StairsConstructionMethod::Precast});
  edit([&] {
    auto& runType = *document.get<StairsRunType>(type().getRunTypeId());
    runType.setHasTread(true);
    runType.setTreadThickness(0.084);
    runType.setHasRiser(true);
    runType.setRiserThickness(0.095);
    runType.setNosingLength(0.12);
  });
  const StairsRun &lower = addRun({1.8, -9, 0}, {1.8, -5, 0}), &spiral = addSpiral(1.8, 7, Justification::Center, 2.5);
  ElementId landing;
  edit([&] { landing = StairsLanding::createAutomaticLanding(&document, lower.getId(), spiral.getId()).front(); });
  edit([&] { document.deleteElementAndChildren(lower.getId()); });
  ASSERT_TRUE(document.get<StairsLanding>(landing));
  EXPECT_EQ(bodyOf(*document.get<StairsLanding>(landing)).numSolids(), 1);
}

// Its bottom steps are longer than the post beside them is wide.
TEST_F(CastBodies, ASpiralWithASteppedBottomBeginsAtItsLanding) {
  cast({.name = "stepped", .thickness = 0.6, .depth = 0.6});
  edit([&] { makeStepped(); });
  const StairsRun &lower = addRun({2.1, -9, 0}, {2.1, -3, 0}), &spiral = addSpiral(2.1, 4, Justification::Center, 3.5);
  edit([&] { StairsLanding::createAutomaticLanding(&document, lower.getId(), spiral.getId()); });
  expectOneMassUnderAllTreads();
}

// Earlier steps pass below the landing, round a thin post.
TEST_F(CastBodies, ALandingBehindASpiralWithASteppedBottomIsOnePiece) {
  cast({"stepped"});
  edit([&] { makeStepped(); });
  const StairsRun &spiral = addSpiral(1.8, 7), &upper = addRunAfter(spiral, 3, 3);
  edit([&] { StairsLanding::createAutomaticLanding(&document, spiral.getId(), upper.getId()); });
  expectOneMassUnderAllTreads();
}

TEST_F(CastBodies, ADeepSpiralDoesNotHangBelowTheThinLandingBeforeIt) {
  cast({.name = "thin landing", .thickness = 0.3, .depth = 1});
  const StairsRun &lower = addRun({4, -9, 0}, {4, -3, 0}), &spiral = addSpiral(4, 2, Justification::Center, 3.5);
  ElementId landing;
  edit([&] { landing = StairsLanding::createAutomaticLanding(&document, lower.getId(), spiral.getId()).front(); });
  expectOneMassUnderAllTreads();
  const double slab = document.get<StairsLanding>(landing)->getTreadThickness() + 0.3;
  EXPECT_NEAR(bodyOf(spiral).computeBBox()->getMin().z, lower.getTopElevation() - slab, 1e-6);
}

TEST_F(CastBodies, AreWholeWithASteppedBottomInRoundedPoints) {
  cast({"stepped"});
  edit([&] { makeStepped(); });
  constexpr double tenthOfAMillimetre = 0.1 / 304.8;
  for (double turn = 0.1; turn < pi; turn += 0.5) {
    const auto draw = [&](const XYZ& point) {
      const XYZ exact = rotatePtAboutAxis(point, {}, zAxis, turn) / tenthOfAMillimetre;
      return atHeight(XYZ(std::round(exact.x), std::round(exact.y), 0) * tenthOfAMillimetre, point.z);
    };
    StairsRun &lower = addRun(draw({}), draw({9, 0, 0})), &upper = addRun(draw({10.5, 1.5, 5}), draw({10.5, 10.5, 5}));
    edit([&] { StairsLanding::createAutomaticLanding(&document, lower.getId(), upper.getId()); });
    for (ElementId id : stairs->getStairsRunsAndLandings())
      EXPECT_EQ(bodyOf(*document.get<StairsRunAndLanding>(id)).numSolids(), 1) << turn;
    edit([&] {
      for (ElementId id : ElementIdSet(stairs->getStairsRunsAndLandings())) document.deleteElementAndChildren(id);
    });
  }
}

TEST_F(CastBodies, ASpiralIsMetByRaysUpToItsOuterSide) {
  cast({"Spiral"});
  const Geometry& body = bodyOf(addSpiral(6, 4));
  for (double angle = 0.3; angle < 3.7; angle += 0.07) {
    const XYZ place = XYZ(std::cos(angle), std::sin(angle), 0) * (7.5 - 0.002);
    const auto below = rayHitsTarget(place - zAxis * 50, zAxis, body, 1e-6),
               above = rayHitsTarget(place + zAxis * 50, -zAxis, body, 1e-6);
    ASSERT_TRUE(below && above) << angle;
    EXPECT_GT(100 - below->t - above->t, 0.5) << angle;
  }
}

INSTANTIATE_TEST_SUITE_P(
    Shapes, CastLandings,
    testing::Values(CastCase{"SlightTurn", 30, 0.3}, CastCase{"Turn", 75, 0.5}, CastCase{"WideTurn", 120, 1.5},
                    CastCase{"SharpTurn", 150, 1.5}, CastCase{"ThickSlightTurn", 30, 0.3, 1.2},
                    CastCase{"ThickTurn", 90, 0.5, 1.6}, CastCase{"ThinUnderDeepRuns", 0, 3, 0.5, 1.5},
                    CastCase{"ThinUnderVeryDeepRuns", 0, 3, 0.5, 2},
                    CastCase{"UndersidesNearlyMeet", 0, 3, 0.636, 0.5, true},
                    CastCase{"NoWell", 180, 0, 1, 0.5, false, true},
                    CastCase{"PrecastWithoutWell", 180, 0, 1, 0.5, false, true, StairsConstructionMethod::Precast},
                    CastCase{"NoInnerEdges", 90, 0, 1, 0.33}),
    [](const auto& info) { return std::string(info.param.name); });

TEST_F(CastBodies, ASketchedLandingMayBeWiderThanItsRuns) {
  cast({});
  addRun({}, {9, 0, 0});
  addRun({12, 0, 5}, {21, 0, 5});
  const CurveLoop outline =
      closedPolyline({{9, -1.5, 5}, {10.5, -3, 5}, {12, -1.5, 5}, {12, 1.5, 5}, {10.5, 3, 5}, {9, 1.5, 5}});
  edit([&] { StairsLanding::createSketchedLanding(&document, stairs->getId(), &outline, 5); });
  expectOneMassUnderAllTreads();
  edit([&] {
    auto& runType = *document.get<StairsRunType>(type().getRunTypeId());
    runType.setNosingLength(0.25);
    runType.setRiserIsSlanted(true);
  });
  expectOneMassUnderAllTreads();
}

// The inner edge is shorter than what the notch of the run takes of the landing.
TEST_F(CastBodies, ANotchMayPassTheInnerEdgeOfItsLanding) {
  cast({.name = "notched", .method = StairsConstructionMethod::Precast});
  edit([&] { type().setGeomUnjoinedEndCutStyle(StairsGeomUnjoinedEndCutStyle::Notch); });
  StairsRun &lower = addRun({}, {9, 0, 0}), &upper = addRun({10.65, 1.65, 5}, {10.65, 10.65, 5});
  ElementId landing;
  edit([&] { landing = StairsLanding::createAutomaticLanding(&document, lower.getId(), upper.getId()).front(); });
  edit([&] { lower.setEndWithRiser(false); });
  edit([&] { type().setNotchHorizontalGap(0.05); });
  EXPECT_GT(volumeOf(treadsOf(*document.get<StairsLanding>(landing))), 1);
  EXPECT_EQ(bodyOf(lower).numSolids(), 1);
}

}  // namespace
