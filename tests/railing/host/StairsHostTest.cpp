#include "Orbisk/Geometry.h"
#include "Orbisk/RayHit.h"
#include "Paths.h"
#include "curves/CurveArrays.h"
#include "curves/DrawnCurves.h"
#include "fixtures/House.h"
#include "fixtures/ShapedRuns.h"
#include "railing/host/SketchOnStairs.h"

namespace {

// Each railing path, walked either way, passes over the end of every riser line of its runs at the nosing's height, and
// nowhere leaves the heights of the stairs' own path by more than a riser or two.
void expectPathsOnNosings(const StairsElement& stairs, double slack = 1e-6) {
  const double riser = stairs.getActualRiserHeight();
  ASSERT_GE(stairs.getStairsRailingPaths().count(), 2);
  for (const bool flipped : {false, true}) {
    std::vector<CurveLoop> laid;
    for (const Owner<CurveLoop>& path : stairs.getStairsRailingPaths()) {
      CurveLoop sketch = inPlan(*path);
      if (flipped) sketch.flip();
      laid.push_back(layOn(stairs, sketch));
      SCOPED_TRACE(show(laid.back()) + " on " + show(path));
      EXPECT_NEAR(laid.back().first()->getEnd(0).z, flipped ? path->last()->getEnd(1).z : path->first()->getEnd(0).z,
                  2.01 * riser);
      EXPECT_NEAR(laid.back().last()->getEnd(1).z, flipped ? path->first()->getEnd(0).z : path->last()->getEnd(1).z,
                  2.01 * riser);
    }
    for (ElementId id : stairs.getStairsRuns()) {
      const StairsRun& run = *stairs.getOther<StairsRun>(id);
      for (int line = 0; const auto& ends : riserEndsOf(run)) {
        const double nosing = run.getHeightAtRiserNew(line++);
        for (const XYZ& end : ends) {
          double off = 1e30;
          for (const CurveLoop& path : laid)
            for (const Owner<GCurve>& piece : path.getCurveArray())
              off = std::min(off, piece->closestPoint(atHeight(end, nosing), false).distance);
          ASSERT_LT(off, slack) << show(atHeight(end, nosing)) << " " << show(laid[0]);
        }
      }
    }
  }
}

// Cut anywhere, both pieces of the sketch stay where the whole was.
void expectPiecesWhereTheWholeLies(const StairsElement& stairs, const CurveLoop& sketch) {
  const CurveLoop whole = layOn(stairs, sketch);
  const auto expectOnWhole = [&](const CurveLoop& piece) {
    const CurveLoop laid = layOn(stairs, piece);
    for (const Owner<GCurve>& curve : laid.getCurveArray()) {
      const XYZ middle = curve->evaluate(0.5, true);
      double off = 1e30;
      for (const Owner<GCurve>& part : whole.getCurveArray())
        off = std::min(off, part->closestPoint(middle, false).distance);
      EXPECT_LT(off, 1e-6) << show(piece) << " lies at " << show(laid) << ", the whole at " << show(whole);
    }
  };
  for (int cut = 0; cut < sketch.numCurves(); ++cut)
    for (const double share : {0.09, 0.23, 0.74, 0.89}) {
      CurveLoop before, after;
      for (int i = 0; i < sketch.numCurves(); ++i) {
        if (i <= cut) before.appendCopy(*sketch.getCurve(i));
        if (i >= cut) after.appendCopy(*sketch.getCurve(i));
      }
      before.last()->trim(0, share);
      after.first()->trim(share, 1);
      expectOnWhole(before);
      expectOnWhole(after);
    }
}

void expectPiecesWhereTheWholeLies(const StairsElement& stairs) {
  for (const Owner<CurveLoop>& path : stairs.getStairsRailingPaths())
    for (const bool flipped : {false, true}) {
      CurveLoop sketch = inPlan(*path);
      if (flipped) sketch.flip();
      expectPiecesWhereTheWholeLies(stairs, sketch);
    }
}

// Wherever a sketch ends between two risers, or a hair beside one.
TEST(StairsHost, AnEndNextToARiserIsAsHighAsTheSlopeThere) {
  House house({});
  house.scope->commit();
  const StairsRun& run = house.run(0);
  const double tread = run.getActualTreadDepth(), riser = house.stairs().getActualRiserHeight();
  for (const double beyond : {-0.02, -0.008, -0.003, 0., 0.003, 0.006, 0.008, 0.01, 0.02}) {
    const double end = 5 * tread + beyond;
    const CurveLoop up = layOn(run, polyline({{2, 1.4, 0}, {end, 1.4, 0}})),
                    down = layOn(run, polyline({{8, 1.4, 0}, {6.2, 1.4, 0}, {end, 1.4, 0}}));
    EXPECT_NEAR(down.first()->getEnd(0).z, (1 + 8 / tread) * riser, drawingTolerance) << beyond;
    for (const double height : {up.last()->getEnd(1).z, down.last()->getEnd(1).z})
      EXPECT_NEAR(height, (1 + end / tread) * riser, drawingTolerance) << beyond;
  }
}

class FlightsAsHostTest : public testing::TestWithParam<FlightPlan> {};

TEST_P(FlightsAsHostTest, PathsLieOnTheNosings) {
  House house(GetParam());
  house.scope->commit();
  debugWarnings().clear();
  expectPathsOnNosings(house.stairs());
  EXPECT_EQ(takeWarnings(), std::vector<std::string>{});
}

TEST_P(FlightsAsHostTest, APieceOfAPathStaysWhereItWas) {
  House house(GetParam());
  house.scope->commit();
  expectPiecesWhereTheWholeLies(house.stairs());
}

// As hands draw it: up to an eighth of an inch before the riser or behind it.
TEST_P(FlightsAsHostTest, AJointBesideARiserLeavesThePathWhereItWas) {
  House house(GetParam());
  house.scope->commit();
  for (const Owner<CurveLoop>& path : house.stairs().getStairsRailingPaths())
    for (const bool flipped : {false, true})
      for (int joint = 1; joint < path->numCurves(); ++joint)
        for (const double beyond : {-0.01, 0.01}) {
          CurveLoop sketch = inPlan(*path);
          if (flipped) sketch.flip();
          GLine &before = *as<GLine>(sketch.getCurve(joint - 1)), &after = *as<GLine>(sketch.getCurve(joint));
          if (findDrawnSenseAtJoint(before, after) != 1) continue;
          const CurveLoop exact = layOn(house.stairs(), sketch);
          before.extendEnd(1, beyond);
          after.extendEnd(0, -beyond);
          const CurveLoop laid = layOn(house.stairs(), sketch);
          for (const Owner<GCurve>& curve : exact.getCurveArray()) {
            double off = 1e30;
            for (const Owner<GCurve>& piece : laid.getCurveArray())
              off = std::min(off, piece->closestPoint(curve->evaluate(0.5, true), false).distance);
            EXPECT_LT(off, 0.01) << joint << " " << beyond << ": " << show(laid) << ", before " << show(exact);
          }
        }
}

TEST_P(FlightsAsHostTest, OlderRailingsGetLinesBetweenTheSameHeights) {
  House house(GetParam());
  house.scope->commit();
  const KBZ_StairsRailingHostHelper helper(house.stairs());
  for (int location = 0; location < helper.getNumRegisterLocations(); ++location) {
    CurveLoop path;
    for (Owner<GCurve>& curve : helper.getBoundaryCurveInfos(location, nullptr, true)) path.prepend(std::move(curve));
    const CurveLoop sketch = inPlan(path);
    CurveLoop lines;
    bool splitNeeded = true;
    ASSERT_EQ(helper.getRailingBaseCurves(pointersTo(sketch.getCurveArray()), lines.getCurveArray(), &splitNeeded),
              ErrCode::ok);
    EXPECT_EQ(show(lines), show(layOn(house.stairs(), sketch)));
    EXPECT_FALSE(splitNeeded);
  }
}

INSTANTIATE_TEST_SUITE_P(
    Shapes, FlightsAsHostTest,
    testing::Values(FlightPlan{"Single"}, FlightPlan{"Straight", {FlightPlan::Straight}},
                    FlightPlan{"Left", {FlightPlan::Left}},
                    FlightPlan{"RightAskew", {FlightPlan::Right}, 3, 10, {5, 7, 0}, 0.7},
                    FlightPlan{"BackLeft", {FlightPlan::BackOnTheLeft}},
                    FlightPlan{"Stacked", {FlightPlan::BackOnTheRight, FlightPlan::BackOnTheRight}, 0, 21}),
    [](const auto& info) { return info.param.name; });

// Four flights, the last two over the first two.
class FlightsAboveEachOther : public testing::Test {
 protected:
  FlightsAboveEachOther() { house.scope->commit(); }

  // Along the run, so far to the right of its middle at its ends.
  CurveLoop sketchBeside(int run, double atFoot, double atTop) const {
    const Owner<CurveLoop> path = house.run(run).getStairsPath();
    const XYZ right = vecCross(path->first()->unitTangent(0, true), zAxis);
    return polyline(
        {atHeight(path->first()->getEnd(0) + right * atFoot, 0), atHeight(path->last()->getEnd(1) + right * atTop, 0)});
  }
  // Over the bottom of the run, at its ends.
  void expectSlopeOf(int run, const Element& host, const CurveLoop& sketch) const {
    const double riser = house.stairs().getActualRiserHeight();
    const CurveLoop laid = layOn(host, sketch);
    EXPECT_NEAR(laid.first()->getEnd(0).z, house.run(run).getBottomElevation() + riser, 1e-3) << show(laid);
    EXPECT_NEAR(laid.last()->getEnd(1).z, house.run(run).getTopElevation(), 1e-3) << show(laid);
    EXPECT_EQ(laid.numCurves(), 1);
  }

  static constexpr FlightPlan::Turn back = FlightPlan::BackOnTheRight;
  House house{{"FourFlights", {back, back, back}, 0, 56. / 3}};  // 8 risers each
};

// A line drawn by hand passes the side of its run by a hair, or leaves it on the way.
TEST_F(FlightsAboveEachOther, ALineAlongARunHasItsSlope) {
  for (int run = 0; run < 4; ++run)
    for (const auto& [atFoot, atTop] : {std::pair(1.5, 1.5),
                                        {-1.5, -1.5},
                                        {1.3, 1.3},
                                        {1.503, 1.503},
                                        {1.49, 1.505},
                                        {1.505, 1.49},
                                        {-1.45, -1.53},
                                        {-1.53, -1.45}}) {
      SCOPED_TRACE(std::to_string(run) + ": " + std::to_string(atFoot) + " " + std::to_string(atTop));
      const CurveLoop sketch = sketchBeside(run, atFoot, atTop);
      expectSlopeOf(run, house.run(run), sketch);
      expectSlopeOf(run % 2, house.stairs(), sketch);
      if (run > 0) expectSlopeOf(run, house.landing(run - 1), sketch);
    }
}

TEST_F(FlightsAboveEachOther, ALineRoundALandingIsLevel) {
  for (int i = 0; i < 3; ++i) {
    const StairsLanding& landing = house.landing(i);
    const Face& top = *landing.getTopFace();
    for (int first = 0; first < top.getFirstLoop()->numCurves(); ++first) {
      CurveLoop sketch = inPlan(*top.getFirstLoop());
      sketch.shiftCurves(first);
      sketch.remove(0);
      const CurveLoop laid = layOn(landing, sketch);
      for (const Owner<GCurve>& piece : laid.getCurveArray())
        for (const XYZ& end : piece->getEnds()) EXPECT_NEAR(end.z, landing.getBaseElevation(), 1e-9) << show(laid);
    }
  }
}

// Round the outer sides, hosted by one of the flights.
TEST(FiveFlightsAboveEachOther, KeepASketchWithOneJointMore) {
  constexpr FlightPlan::Turn back = FlightPlan::BackOnTheLeft;
  House house({"FiveFlights", {back, back, back, back}, 0, 26});
  house.scope->commit();
  const struct {
    int host, curve;
    XYZ joint;
    CurveLoop sketch;
  } cases[] = {{1,
                2,
                {1, 4.9, 0},
                polyline({{7.3, -1.3, 0},
                          {-2.8, -1.3, 0},
                          {-2.8, 4.9, 0},
                          {10.2, 4.9, 0},
                          {10.2, -1.4, 0},
                          {-2.9, -1.4, 0},
                          {-2.9, 5, 0},
                          {10.3, 5, 0}})},
               {0,
                3,
                {5.3, -1.4, 0},
                polyline({{10.3, -1.5, 0}, {10.3, 4.9, 0}, {-2.9, 4.9, 0}, {-2.9, -1.4, 0}, {7.3, -1.4, 0}})}};
  for (const auto& [host, curve, joint, sketch] : cases)
    for (const bool flipped : {false, true}) {
      CurveLoop whole, jointed;
      for (int i = 0; i < sketch.numCurves(); ++i) {
        const auto [start, end] = sketch.getCurve(i)->getEnds();
        whole.appendCopy(*sketch.getCurve(i));
        if (i == curve) jointed.append(makeOwner<GLine>(start, joint));
        jointed.append(makeOwner<GLine>(i == curve ? joint : start, end));
      }
      for (CurveLoop* each : {&whole, &jointed})
        if (flipped) each->flip();
      const CurveLoop before = layOn(house.run(host), whole), after = layOn(house.run(host), jointed);
      for (const Owner<GCurve>& piece : after.getCurveArray()) {
        double off = HUGE_VAL;
        for (const Owner<GCurve>& known : before.getCurveArray())
          off = std::min(off, known->closestPoint(piece->evaluate(0.5, true), false).distance);
        EXPECT_LT(off, 1e-6) << show(after) << ", before " << show(before);
      }
    }
}

class StairsHostTest : public ShapedRunsTest {
 protected:
  // Up to 3 at x = 5, a landing, and from x = 9 up to 6 at x = 14.
  void addTwoFlights() {
    lower = addRun({0, 0, 0}, {5, 0, 0}).getId();
    upper = addRun({9, 0, 3}, {14, 0, 3}).getId();
    edit([&] { landing = StairsLanding::createAutomaticLanding(&document, lower, upper).front(); });
  }
  ElementId lower, landing, upper;
};

TEST_F(StairsHostTest, ALeftSpiral) {
  addSpiral(5, 3);
  scope->commit();
  expectPathsOnNosings(*stairs);
}

TEST_F(StairsHostTest, ARightSpiralOfMoreThanATurn) {
  const StairsRun& run = addSpiral(2.5, -7.5);
  scope->commit();
  expectPathsOnNosings(*stairs);
  expectPiecesWhereTheWholeLies(*stairs);
  // A sketch may go round in one arc.
  const CurveLoop laid = layOn(*stairs, inPlan(*run.getStairsPath()));
  for (int riser = 0; const auto& [left, right] : riserEndsOf(run)) {
    const XYZ nosing = atHeight((left + right) / 2, run.getHeightAtRiserNew(riser++));
    EXPECT_LT(laid.first()->closestPoint(nosing, false).distance, 1e-6) << show(nosing) << " " << show(laid);
  }
  // Just before the first riser only the turn above passes the point.
  const auto footAt = [&](double height) {
    return RailingHostHelper::create(stairs)->getBalusterElevationAtPoint({2.5, 0.1, height}, {0, -1, 0}, 0.4, {0.5, 9},
                                                                          nullptr);
  };
  EXPECT_FALSE(footAt(0.5));
  EXPECT_TRUE(footAt(8));
}

// The end of the sketch lies over the first step of its host too, to which the flight below leads.
TEST_F(StairsHostTest, ASketchLiesOnItsHostRatherThanGrazingIt) {
  const StairsRun& below = addSpiral(3, 2 * pi - 0.3);
  const StairsRun& host = addSpiral(3, 2 * pi - 0.02, Justification::Center, below.getTopElevation());
  scope->commit();
  CurveLoop sketch;
  sketch.append(GArc::create3PntArc({-3, 0, 0}, {0, -3, 0}, {3, 0.05, 0}));
  EXPECT_GT(layOn(host, sketch).first()->getEnd(0).z, below.getTopElevation() + 3) << show(layOn(host, sketch));
}

// The path comes back over itself.
TEST_F(StairsHostTest, WithoutAWellTheInnerPathClimbsBothFlights) {
  const ElementId first = addRun({0, 0, 0}, {5, 0, 0}).getId(), second = addRun({5, 3, 3}, {0, 3, 3}).getId();
  edit([&] { StairsLanding::createAutomaticLanding(&document, first, second); });
  scope->commit();
  EXPECT_EQ(show(layOn(*stairs, polyline({{0, 1.5, 0}, {5, 1.5, 0}, {0, 1.5, 0}}))),
            "(0,1.5,0.5)-(5,1.5,3) (5,1.5,3.5)-(0,1.5,6)");
  EXPECT_EQ(show(layOn(*stairs, polyline({{0, 1.5, 0}, {5, 1.5, 0}, {4.5, 1.5, 0}}))),
            "(0,1.5,0.5)-(5,1.5,3) (5,1.5,3.5)-(4.5,1.5,3.75)");
  // The longer side stays on its flight when the sketch is drawn from the other end.
  EXPECT_EQ(show(layOn(*stairs, polyline({{4.5, 1.5, 0}, {5, 1.5, 0}, {0, 1.5, 0}}))),
            "(4.5,1.5,3.75)-(5,1.5,3.5) (5,1.5,3)-(0,1.5,0.5)");
  // The edge of the landing is level, though the first step of the next flight lies along half of it.
  EXPECT_EQ(show(layOn(*stairs, polyline({{0, 3, 0}, {5, 3, 0}, {5, 0, 0}}))), "(0,3,6)-(5,3,3.5) (5,3,3)-(5,0,3)");
  // Round the whole stairs, up along its outer side and down again.
  EXPECT_EQ(show(layOn(*stairs, polyline({{0, -1.5, 0},
                                          {5, -1.5, 0},
                                          {8, -1.5, 0},
                                          {8, 4.5, 0},
                                          {5, 4.5, 0},
                                          {0, 4.5, 0},
                                          {0, 1.5, 0},
                                          {5, 1.5, 0},
                                          {0, 1.5, 0}}))),
            "(0,-1.5,0.5)-(5,-1.5,3)-(8,-1.5,3)-(8,4.5,3)-(5,4.5,3) (5,4.5,3.5)-(0,4.5,6)-(0,1.5,6)-(5,1.5,3.5) "
            "(5,1.5,3)-(0,1.5,0.5)");
}

TEST_F(StairsHostTest, WithoutAWellAPathTurnsBackAlsoOverALevelTread) {
  const ElementId first = addRun({0, 0, 0}, {5, 0, 0}).getId();
  edit([&] { document.get<StairsRun>(first)->setEndWithRiser(false); });
  const ElementId second = addRun({5, 3, 2.5}, {0, 3, 2.5}).getId();
  edit([&] { StairsLanding::createAutomaticLanding(&document, first, second); });
  scope->commit();
  EXPECT_EQ(show(layOn(*stairs, polyline({{0, 1.5, 0}, {5, 1.5, 0}, {4, 1.5, 0}}))),
            "(0,1.5,0.5)-(4,1.5,2.5)-(5,1.5,2.5) (5,1.5,3)-(4,1.5,3.5)");
}

TEST_F(StairsHostTest, ASketchThatComesBackOverTheFloorClimbsAShortFlightAgain) {
  const StairsRun& run = addRun({0, 0, 0}, {5, 0, 0});
  const ElementId next = addRun({5, 3, 3}, {0, 3, 3}).getId();
  edit([&] { StairsLanding::createAutomaticLanding(&document, run.getId(), next); });
  scope->commit();
  EXPECT_EQ(show(layOn(run, polyline({{8, 0.5, 0}, {-2, 0.5, 0}, {2.5, 0.5, 0}}))),
            "(8,0.5,3)-(5,0.5,3)-(-1,0.5,0)-(-2,0.5,0)-(-1,0.5,0)-(2.5,0.5,1.75)");
}

// The last flight lies above the first one. A joint in line does not lead the sketch down to that.
TEST_F(StairsHostTest, ASketchAcrossAWellStaysAboveIt) {
  const std::array runs{addRun({0, 0, 0}, {5, 0, 0}).getId(), addRun({5, 4, 3}, {0, 4, 3}).getId(),
                        addRun({0, 0, 6}, {5, 0, 6}).getId()};
  for (const std::size_t i : {1, 2})
    edit([&] { StairsLanding::createAutomaticLanding(&document, runs[i - 1], runs[i]); });
  scope->commit();
  EXPECT_EQ(show(layOn(*document.get<StairsRun>(runs[1]),
                       polyline({{8, 1.5, 0}, {0.5, 1.5, 0}, {0.5, 2.5, 0}, {2.5, 2.5, 0}, {4.5, 2.5, 0}}))),
            "(8,1.5,9)-(5,1.5,9)-(0.5,1.5,6.75)-(0.5,2.5,6.75) (0.5,2.5,5.75)-(2.5,2.5,4.75)-(4.5,2.5,3.75)");
}

TEST_F(StairsHostTest, WithoutAWellALineStaysOnTheLowerFlightBesideALongerOne) {
  const ElementId first = addRun({0, 0, 0}, {5, 0, 0}).getId(), second = addRun({5, 3, 3}, {-3, 3, 3}).getId();
  edit([&] { StairsLanding::createAutomaticLanding(&document, first, second); });
  scope->commit();
  EXPECT_EQ(show(layOn(*stairs, polyline({{-3, 1.5, 0}, {5, 1.5, 0}}))), "(-3,1.5,0)-(-1,1.5,0)-(5,1.5,3)");
  EXPECT_EQ(show(layOn(*stairs, polyline({{-3, 1.5, 0}, {5, 1.5, 0}, {1, 1.5, 0}}))),
            "(-3,1.5,0)-(-1,1.5,0)-(5,1.5,3) (5,1.5,3.5)-(1,1.5,5.5)");
}

TEST_F(StairsHostTest, AWinderKeepsNearItsNosings) {
  addWinder(16, 3, false);
  scope->commit();
  expectPathsOnNosings(*stairs, 0.126);
}

// Where the treads are uneven, the railing path of the stairs runs far from the nosings.
TEST_F(StairsHostTest, APieceAlongALongWinderStaysOnIt) {
  addWinder(24, 3, true);
  scope->commit();
  expectPiecesWhereTheWholeLies(*stairs);
}

// Wherever it ends.
TEST_F(StairsHostTest, ALineFromALandingAlongAWinderHasTheSlopeOfTheWholeSide) {
  const ElementId below = addRun({0, -12, 0}, {0, -7, 0}).getId();
  const ElementId winder = addWinder(21, 2, true, StairsWinderStyle::Balanced, Justification::Center, 3).getId();
  edit([&] { StairsLanding::createAutomaticLanding(&document, below, winder); });
  scope->commit();
  const auto layTo = [&](double y) { return layOn(*stairs, polyline({{1.5, -5, 0}, {1.5, y, 0}})); };
  const CurveLoop longest = layTo(12);
  for (const double y : {0.5, 1., 6.})
    EXPECT_LT(longest.getCurve(1)->closestPoint(layTo(y).last()->getEnd(1), false).distance, 1e-3) << y;
}

TEST_F(StairsHostTest, APieceOverTheLastTreadStaysOnTheNosings) {
  StairsRun& run = addRun({0, 0, 0}, {5, 0, 0});
  edit([&] { run.setEndWithRiser(false); });
  scope->commit();
  expectPiecesWhereTheWholeLies(*stairs);
  expectPiecesWhereTheWholeLies(*stairs, polyline({{0, 1, 0}, {5, 1, 0}}));
}

// As a piece of its railing does when the flight gets narrower.
TEST_F(StairsHostTest, ALineThatComesToLieBesideAFlightTakesItsLowerEnd) {
  const StairsRun& run = addRun({0, 0, 0}, {5, 0, 0});
  scope->commit();
  const GLine line({0, 4, 0}, {5, 4, 0});
  const double top = run.getTopElevation(), riser = stairs->getActualRiserHeight();
  for (const double hair : {-1e-9, 1e-9})
    for (const Interval& heights : {Interval{top / 2 + hair, top / 2 + hair}, Interval{riser + hair, top}}) {
      const SketchOnStairs::Stand stand{heights, SketchOnStairs::Stand::OfRailing};
      EXPECT_EQ(SketchOnStairs(*stairs).place({&line}, stand)[0].heights.front().height, 0) << hair;
    }
}

// The wider flight above still passes over it.
TEST_F(StairsHostTest, ALineThatIsNudgedOffItsFlightStaysOnItsStorey) {
  const std::array runs{addRun({0, 0, 0}, {5, 0, 0}).getId(), addRun({5, 5, 3}, {0, 5, 3}).getId(),
                        addRun({0, 0, 6}, {5, 0, 6}).getId()};
  for (const std::size_t i : {1, 2})
    edit([&] { StairsLanding::createAutomaticLanding(&document, runs[i - 1], runs[i]); });
  edit([&] { document.get<StairsRun>(runs[2])->setActualRunWidth(4); });
  scope->commit();
  const GLine line({0, 1.7, 0}, {5, 1.7, 0});
  const auto findHeight = [&](const Interval& home) {
    return SketchOnStairs(*stairs).place({&line}, {home, SketchOnStairs::Stand::OfRailing})[0].heights.back().height;
  };
  EXPECT_LE(findHeight({0.5, 3}), 3);
  EXPECT_NEAR(findHeight({6.5, 9}), 9, 1e-9);
}

// A guard at the foot, which ends under the other leg.
TEST_F(StairsHostTest, ALineAcrossTheWellOfAWinderIsLevel) {
  addWinder(16, 3, false);
  scope->commit();
  EXPECT_EQ(show(layOn(*stairs, polyline({{-1.5, 0, 0}, {5.5, 0, 0}}))), "(-1.5,0,0.5)-(5.5,0,0.5)");
  EXPECT_EQ(show(layOn(*stairs, polyline({{5.5, 0, 0}, {-1.5, 0, 0}}))), "(5.5,0,0.5)-(-1.5,0,0.5)");
}

TEST_F(StairsHostTest, AWinderRoundAPoint) {
  addWinder(12, 2, true, StairsWinderStyle::SinglePoint);
  scope->commit();
  expectPathsOnNosings(*stairs, 0.126);
}

// Along the inner boundary they are a hundredth of an inch wide.
TEST_F(StairsHostTest, AWinderRoundAPointJustOffItsBoundary) {
  edit([&] {
    stairs->setActualTreadDepth(0.82021);
    type().setMinRunWidth(3.16601);
  });
  addWinder(15, 3, false, StairsWinderStyle::SinglePoint);
  scope->commit();
  expectPathsOnNosings(*stairs, 0.126);
}

TEST_F(StairsHostTest, ASketchedRun) {
  addSketched(RunSketch::flared(8));
  scope->commit();
  expectPathsOnNosings(*stairs, 0.126);
}

// Three risers each meet where its inner side begins, in the corner, and where the side ends.
TEST_F(StairsHostTest, ASketchedRunWhoseTreadsRunToPoints) {
  RunSketch sketch{.boundaries = polyline({{-3, 0, 0}, {-3, -3, 0}, {5, -3, 0}, {5, 6, 0}, {2, 6, 0}}),
                   .path = polyline({{-1.5, 0, 0}, {-1.5, -1.5, 0}, {3.5, -1.5, 0}, {3.5, 4.5, 0}, {2, 4.5, 0}})};
  sketch.boundaries.append(makeOwner<GLine>(XYZ(0, 0, 0), XYZ(2, 0, 0)));
  sketch.boundaries.append(makeOwner<GLine>(XYZ(2, 0, 0), XYZ(2, 3, 0)));
  for (const auto& [inner, outer] : {std::pair(XYZ(0, 0, 0), XYZ(-3, 0, 0)),
                                     {{0, 0, 0}, {-3, -2, 0}},
                                     {{0, 0, 0}, {0, -3, 0}},
                                     {{2, 0, 0}, {2, -3, 0}},
                                     {{2, 0, 0}, {5, -2, 0}},
                                     {{2, 0, 0}, {5, 0, 0}},
                                     {{2, 3, 0}, {5, 3, 0}},
                                     {{2, 3, 0}, {5, 5, 0}},
                                     {{2, 3, 0}, {2, 6, 0}}})
    sketch.risers.append(makeOwner<GLine>(inner, outer));
  const ElementId below = addRun({-1.5, 7, 0}, {-1.5, 3, 0}).getId(), winder = addSketched(sketch, 2.5).getId();
  edit([&] { StairsLanding::createAutomaticLanding(&document, below, winder); });
  scope->commit();
  const CurveLoop side = polyline({{0, 7, 0}, {0, 0, 0}, {2, 0, 0}, {2, 3, 0}, {-2, 3, 0}});
  EXPECT_EQ(show(layOn(*stairs, side)),
            "(0,7,0.5)-(0,3,2.5)-(0,0,2.5) (0,0,4)-(2,0,4.5) (2,0,5.5)-(2,3,6) (2,3,7)-(-2,3,7)");
  // A path that ends there has all risers under it.
  const CurveLoop alone = polyline({{0, 0, 0}, {2, 0, 0}, {2, 3, 0}});
  EXPECT_EQ(show(layOn(*stairs, alone)), "(0,0,3)-(0.0104,0,4.0026)-(2,0,4.5) (2,0,5.5)-(2,2.9896,5.9983)-(2,3,7)");
  expectPiecesWhereTheWholeLies(*stairs, alone);
  expectPiecesWhereTheWholeLies(*stairs, polyline({{2, 3, 0}, {2, 0, 0}, {0, 0, 0}, {0, 7, 0}}));
  // Along a riser it has passed none.
  EXPECT_EQ(show(layOn(*stairs, polyline({{-3, -2, 0}, {0, 0, 0}}))), "(-3,-2,3.5)-(0,0,3.5)");
  edit([&] { document.get<StairsRun>(winder)->setEndWithRiser(false); });
  EXPECT_EQ(show(layOn(*stairs, polyline({{2, 0, 0}, {2, 3, 0}}))), "(2,0,5.5)-(2,2.9896,5.9983)-(2,3,6.5)");
}

struct RoundSides {
  double radius, start;
  int numPieces, way;
};
class DrawnInWholeMillimetres : public ShapedRunsTest, public testing::WithParamInterface<RoundSides> {};

// The circles of the pieces differ by some millimetres then. None lies beside the side of its neighbour.
TEST_P(DrawnInWholeMillimetres, RoundSidesClimbWithoutSteps) {
  const auto& [radius, start, numPieces, way] = GetParam();
  constexpr double numTreads = 15;
  const auto at = [&](double aside, double share) {
    const double angle = start + way * share * numTreads * 290 / (radius + 500);
    const XYZ place = XYZ(std::cos(angle), std::sin(angle), 0) * (radius + aside);
    return XYZ(std::round(place.x), std::round(place.y), 0) / 304.8;
  };
  RunSketch sketch;
  for (const double aside : {0., 1000.})
    for (double i = 0; i < numPieces; ++i)
      sketch.boundaries.append(GArc::create3PntArc(at(aside, i / numPieces), at(aside, (i + 0.5) / numPieces),
                                                   at(aside, (i + 1) / numPieces)));
  for (double i = 0; i <= numTreads; ++i)
    sketch.risers.append(makeOwner<GLine>(at(0, i / numTreads), at(1000, i / numTreads)));
  sketch.path.append(GArc::create3PntArc(at(500, 0), at(500, 0.5), at(500, 1)));
  addSketched(sketch);
  scope->commit();
  for (const Owner<CurveLoop>& path : stairs->getStairsRailingPaths()) {
    const CurveLoop plan = inPlan(*path);
    const Interval heights{path->first()->getEnd(0).z, path->last()->getEnd(1).z};
    const auto footings =
        SketchOnStairs(*stairs).place(pointersTo(plan.getCurveArray()), {heights, SketchOnStairs::Stand::OfRailing});
    for (std::size_t i = 1; i < footings.size(); ++i)
      EXPECT_NEAR(footings[i].heights.front().height, footings[i - 1].heights.back().height, 1e-6) << show(plan);
  }
}

INSTANTIATE_TEST_SUITE_P(Runs, DrawnInWholeMillimetres,
                         testing::Values(RoundSides{600, 0.77, 5, 1}, RoundSides{1150, 2.3, 5, -1},
                                         RoundSides{2350, 0.77, 5, -1}));

TEST_F(StairsHostTest, OneLineOverAllFollowsFloorRunsAndLanding) {
  addTwoFlights();
  const char* expected = "(-3,1,0)-(-1,1,0)-(5,1,3)-(8,1,3)-(14,1,6)-(16,1,6)";
  for (ElementId host : {stairs->getId(), landing, upper})
    EXPECT_EQ(show(layOn(*document.getElement(host), polyline({{-3, 1, 0}, {16, 1, 0}}))), expected);

  RailingSweepPath path;
  Arr<ElementId> visited;
  RailingHostHelper::create(stairs)->projectCurveLoopOnComponent(polyline({{16, 5, 0}, {16, 1, 0}, {2, 1, 0}}), path,
                                                                 &visited);
  EXPECT_EQ(visited, (Arr<ElementId>{invalidElementId, upper, landing, lower}));
}

TEST_F(StairsHostTest, CurvesBesideTheStairsStayAtTheHeightOfTheirNeighbours) {
  addTwoFlights();
  EXPECT_EQ(show(layOn(*stairs, polyline({{-3, 4, 0}, {-3, 1, 0}, {2.5, 1, 0}, {2.5, 6, 0}, {20, 6, 0}}))),
            "(-3,4,0)-(-3,1,0)-(-1,1,0)-(2.5,1,1.75)-(2.5,6,1.75)-(20,6,1.75)");
  EXPECT_EQ(show(layOn(*stairs, polyline({{0, 5, 7}, {9, 5, 7}}))), "(0,5,0)-(9,5,0)");
  const GLine touching({7, 1.5, 0}, {7, 4, 0}), entering({7, 1, 0}, {7, 4, 0});
  EXPECT_FALSE(isCurveOnStairsComponent(document.getElement(landing), &touching));
  EXPECT_TRUE(isCurveOnStairsComponent(document.getElement(landing), &entering));
  EXPECT_FALSE(isCurveOnStairsComponent(document.getElement(lower), &entering));
}

// The third flight ends before or beyond the end of the first one.
class FlightsThatEndElsewhere : public StairsHostTest, public testing::WithParamInterface<double> {};

TEST_P(FlightsThatEndElsewhere, KeepASketchHoweverItIsCutAndDrawn) {
  const double end = GetParam();
  const ElementId runs[] = {addRun({0, 0, 0}, {4, 0, 0}).getId(), addRun({4, 3, 2.5}, {-1, 3, 2.5}).getId(),
                            addRun({-1, 0, 5.5}, {end, 0, 5.5}).getId(),
                            addRun({end, 3, 6.5 + end / 2}, {2 * end - 6, 3, 6.5 + end / 2}).getId()};
  for (const int i : {0, 1, 2}) edit([&] { StairsLanding::createAutomaticLanding(&document, runs[i], runs[i + 1]); });
  scope->commit();
  const struct {
    CurveLoop drawn, flipped;
    const char* expected;
  } sketches[] = {
      {polyline({{0, -1.5, 0}, {4, -1.5, 0}}), polyline({{4, -1.5, 0}, {0, -1.5, 0}}), "(0,-1.5,0.5)-(4,-1.5,2.5)"},
      {polyline({{0, -1.5, 0}, {3.5, -1.5, 0}, {4, -1.5, 0}}), polyline({{4, -1.5, 0}, {3.5, -1.5, 0}, {0, -1.5, 0}}),
       "(0,-1.5,0.5)-(3.5,-1.5,2.25)-(4,-1.5,2.5)"},
      {polyline({{4, -1.5, 0}, {7, -1.5, 0}, {7, 4.5, 0}, {4, 4.5, 0}}),
       polyline({{4, 4.5, 0}, {7, 4.5, 0}, {7, -1.5, 0}, {4, -1.5, 0}}),
       "(4,-1.5,2.5)-(7,-1.5,2.5)-(7,4.5,2.5)-(4,4.5,2.5)"}};
  for (const auto& [drawn, flipped, expected] : sketches) {
    EXPECT_EQ(show(layOn(*stairs, drawn)), expected);
    CurveLoop back = layOn(*stairs, flipped);
    back.flip();
    EXPECT_EQ(show(back), expected);
  }
}

INSTANTIATE_TEST_SUITE_P(, FlightsThatEndElsewhere, testing::Values(3, 5));

TEST_F(StairsHostTest, ASketchThatCutsTheCornersOfAWellGoesOnUpstairs) {
  const ElementId first = addRun({0, 0, 0}, {5, 0, 0}).getId(), second = addRun({5, 5, 3}, {0, 5, 3}).getId();
  edit([&] { StairsLanding::createAutomaticLanding(&document, first, second); });
  scope->commit();
  const CurveLoop sketch = polyline({{0, 1.5, 0}, {4, 1.5, 0}, {4, 3.5, 0}, {0, 3.5, 0}});
  for (ElementId host : {stairs->getId(), first, second})
    EXPECT_EQ(show(layOn(*document.getElement(host), sketch)),
              "(0,1.5,0.5)-(4,1.5,2.5)-(4,3.5,2.5) (4,3.5,4)-(0,3.5,6)");
}

// As the pieces of a railing that goes on over the floors.
TEST_F(StairsHostTest, CurvesBesideTheRunThatHostsThemLieOnTheFloorAtItsNearerEnd) {
  addTwoFlights();
  const Element& run = *document.getElement(upper);
  EXPECT_EQ(show(layOn(run, polyline({{16, 1, 0}, {16, 5, 0}}))), "(16,1,6)-(16,5,6)");
  EXPECT_EQ(show(layOn(run, polyline({{7, 5, 0}, {9, 5, 0}}))), "(7,5,3)-(9,5,3)");
}

TEST_F(StairsHostTest, ASketchOverTheNextFlightClimbsItThoughAnotherOneHostsIt) {
  addTwoFlights();
  const CurveLoop sketch = polyline({{10, 1, 0}, {14, 1, 0}});
  for (const ElementId host : {lower, landing, upper, stairs->getId()})
    EXPECT_EQ(show(layOn(*document.getElement(host), sketch)), "(10,1,4)-(14,1,6)");
}

TEST_F(StairsHostTest, ASketchThatComesBackTheSameWayClimbsTheFlightBothTimes) {
  addTwoFlights();
  EXPECT_EQ(show(layOn(*stairs, polyline({{7, 1, 0}, {2, 1, 0}, {7, 1, 0}}))),
            "(7,1,3)-(5,1,3)-(2,1,1.5)-(5,1,3)-(7,1,3)");
}

// Along the first riser lie both the landing and a step.
TEST_F(StairsHostTest, ALineAcrossTheFootOfAFlightLiesOnTheLanding) {
  addTwoFlights();
  EXPECT_EQ(show(layOn(*stairs, polyline({{14, -1.5, 0}, {9, -1.5, 0}, {9, 1.5, 0}, {5, 1.5, 0}}))),
            "(14,-1.5,6)-(9,-1.5,3.5) (9,-1.5,3)-(9,1.5,3)-(5,1.5,3)");
  EXPECT_EQ(show(layOn(*stairs, polyline({{7, 1, 0}, {9, 1, 0}, {9, -1.5, 0}, {9, 1, 0}, {7, 1, 0}}))),
            "(7,1,3)-(9,1,3)-(9,-1.5,3)-(9,1,3)-(7,1,3)");
}

// So do both along the last one. From the landing a rail climbs more evenly, however the hairs lie.
TEST_F(StairsHostTest, ALineAlongTheHeadOfAFlightLiesOnTheLanding) {
  const ElementId first = addRun({0, 0, 0}, {5, 0, 0}).getId(), second = addRun({6.5, -1.5, 3}, {6.5, -6.5, 3}).getId();
  edit([&] { StairsLanding::createAutomaticLanding(&document, first, second); });
  scope->commit();
  for (const double turn : {0., 0.3, 0.6, 2., 4.}) {
    Trf there, back;
    there.setToRotationAtPoint({300, 400, 0}, zAxis, turn);
    back.setToRotationAtPoint({300, 400, 0}, zAxis, -turn);
    CurveLoop sketch = polyline({{0, -1.2, 0}, {5, -1.2, 0}, {5, -6.5, 0}});
    edit([&] { transformElements(document, {stairs->getId()}, there); });
    sketch.transformLoop(there);
    CurveLoop path = layOn(*stairs, sketch);
    path.transformLoop(back);
    EXPECT_EQ(show(path), "(0,-1.2,0.5)-(5,-1.2,3) (5,-1.2,3.35)-(5,-6.5,6)") << turn;
    edit([&] { transformElements(document, {stairs->getId()}, back); });
  }
}

TEST_F(StairsHostTest, CurvesThatEndAtTheFirstRiserLieOnTheFloor) {
  addTwoFlights();
  EXPECT_EQ(show(layOn(*stairs, polyline({{-6, 4, 0}, {-6, 1, 0}, {0, 1, 0}, {5, 1, 0}}))),
            "(-6,4,0)-(-6,1,0)-(0,1,0) (0,1,0.5)-(5,1,3)");
  EXPECT_EQ(show(layOn(*stairs, polyline({{5, 1, 0}, {0, 1, 0}, {-6, 1, 0}}))), "(5,1,3)-(0,1,0.5) (0,1,0)-(-6,1,0)");
}

// The upper flight is longer, and lies over the beginning of the path.
TEST_F(StairsHostTest, ACurveOnTheFloorMayPassUnderAFlight) {
  const ElementId first = addRun({0, 0, 0}, {5, 0, 0}).getId(), second = addRun({5, 3, 3}, {-2, 3, 3}).getId();
  edit([&] { StairsLanding::createAutomaticLanding(&document, first, second); });
  scope->commit();
  EXPECT_EQ(show(layOn(*stairs, polyline({{-3, 1.5, 0}, {0, 1.5, 0}, {5, 1.5, 0}, {-2, 1.5, 0}, {-4, 1.5, 0}}))),
            "(-3,1.5,0)-(0,1.5,0) (0,1.5,0.5)-(5,1.5,3) (5,1.5,3.5)-(-2,1.5,7)-(-4,1.5,7)");
}

// The guard at the upper end stands over the first riser line.
TEST_F(StairsHostTest, ThePlaceOfASketchDoesNotDependOnItsDirection) {
  const ElementId first = addRun({0, 0, 0}, {5, 0, 0}).getId(), second = addRun({5, 3.5, 3}, {0, 3.5, 3}).getId();
  edit([&] { StairsLanding::createAutomaticLanding(&document, first, second); });
  scope->commit();
  CurveLoop sketch = polyline({{0, 1.5, 0}, {5, 1.5, 0}, {5, 2, 0}, {0, 2, 0}, {0, -1.5, 0}});
  EXPECT_EQ(show(layOn(*stairs, sketch)), "(0,1.5,0.5)-(5,1.5,3)-(5,2,3) (5,2,3.5)-(0,2,6)-(0,-1.5,6)");
  sketch.flip();
  EXPECT_EQ(show(layOn(*stairs, sketch)), "(0,-1.5,6)-(0,2,6)-(5,2,3.5) (5,2,3)-(5,1.5,3)-(0,1.5,0.5)");
}

TEST_F(StairsHostTest, BalustersStandOnTheTreads) {
  addTwoFlights();
  const auto helper = RailingHostHelper::create(document.getElement(upper));
  const auto footOf = [&](const XYZ& point) {
    return helper->getBalusterElevationAtPoint(point, {1, 0, 0}, 0.4, {0.5, 6}, nullptr)
        .value_or(SurfaceHeight{-1})
        .elevation;
  };
  EXPECT_DOUBLE_EQ(footOf({2.5, 1, 1.75}), 1.5);
  EXPECT_DOUBLE_EQ(footOf({2.5, 1.503, 1.75}), 1.5);  // drawn along the side
  EXPECT_DOUBLE_EQ(footOf({7, 1.5, 3}), 3);
  EXPECT_DOUBLE_EQ(footOf({9, 0, 3.5}), 3.5);
  EXPECT_DOUBLE_EQ(footOf({2.5, 2, 1.75}), -1);
  EXPECT_DOUBLE_EQ(footOf({2.5, 1, 5.6}), -1);  // as from the end of a spiral that lies over the flight
  // A path over uneven treads may end higher above the last one.
  const auto onUneven = helper->getBalusterElevationAtPoint({2.5, 1, 2.1}, {1, 0, 0}, 0.4, {2.1, 6}, nullptr);
  EXPECT_DOUBLE_EQ(onUneven.value_or(SurfaceHeight{-1}).elevation, 1.5);
  EXPECT_DOUBLE_EQ(helper->getHostElevationAtPoint({2.5, 1, 1.75}, {1, 0, 0}, 0.1, 3, nullptr)->elevation, -0.15);
  EXPECT_DOUBLE_EQ(helper->getClosureTolerance(), 1.5);
  EXPECT_FALSE(helper->isRailingVisible());
}

TEST_F(StairsHostTest, APostBeforeTheFirstRiserStandsOnTheFloor) {
  addTwoFlights();
  for (const ElementId host : {stairs->getId(), lower}) {
    const auto helper = RailingHostHelper::create(document.getElement(host));
    const Owner<Geometry> stringers = helper->getHostGeometry();
    for (const double x : {-0.05, -0.5, -0.95})
      for (const double y : {1., 1.6}) {  // over the treads, and beside them as a stringer is
        const auto foot =
            helper->getBalusterElevationAtPoint({x, y, (1 + x) / 2}, {1, 0, 0}, 0.4, {0, 3}, stringers.get());
        ASSERT_TRUE(foot) << x;
        EXPECT_NEAR(foot->elevation, 0, 1e-9);
      }
  }
}

// There the path begins on which it stands.
TEST_F(StairsHostTest, NoHairDecidesAboutAPostAsideOfTheFirstNosing) {
  addTwoFlights();
  const auto helper = RailingHostHelper::create(stairs);
  const Owner<Geometry> stringers = helper->getHostGeometry();
  for (const double hair : {-1e-4, -1e-12, 0., 1e-12})
    EXPECT_FALSE(helper->getBalusterElevationAtPoint({0, 2.5, 0.5 + hair}, {1, 0, 0}, 0.4, {0.5, 3}, stringers.get()))
        << hair;
}

// The flight above was drawn first, and begins with a tread.
TEST_F(StairsHostTest, ABalusterStandsOnALandingWhateverWasDrawnFirst) {
  upper = addRun({9, 0, 3}, {14, 0, 3}).getId();
  lower = addRun({0, 0, 0}, {5, 0, 0}).getId();
  edit([&] { document.get<StairsRun>(upper)->setBeginWithRiser(false); });
  edit([&] { landing = StairsLanding::createAutomaticLanding(&document, lower, upper).front(); });
  const auto foot =
      RailingHostHelper::create(stairs)->getBalusterElevationAtPoint({7, 1.5, 3}, {1, 0, 0}, 0, {0.5, 6}, nullptr);
  ASSERT_TRUE(foot);
  EXPECT_NEAR(foot->elevation, document.get<StairsLanding>(landing)->getBaseElevation(), 1e-9);
}

TEST_F(StairsHostTest, BalustersBesideTheTreadsStandOnTheStringer) {
  addTwoFlights();
  const auto helper = RailingHostHelper::create(stairs);
  const Owner<Geometry> stringers = helper->getHostGeometry();
  const auto footOf = [&](const XYZ& point) {
    return helper->getBalusterElevationAtPoint(point, {-1, 0, 0}, 0, {0.5, 3}, stringers.get());
  };
  const auto onPath = footOf({2, 1.55, 1.5}), fromBelow = footOf({4, 1.55, 0.5});
  ASSERT_TRUE(onPath && fromBelow);
  const auto top = rayHitsTarget({2, 1.55, 6}, {0, 0, -1}, *stringers, 1e-9);
  ASSERT_TRUE(top);
  EXPECT_NEAR(onPath->elevation, 6 - top->t, 1e-9);
  EXPECT_NEAR(onPath->elevation, 1.5, 0.1);
  EXPECT_NEAR(onPath->angle, -std::atan(0.5), 1e-9);
  EXPECT_NEAR(fromBelow->elevation, onPath->elevation + 1, 1e-9);
  EXPECT_FALSE(footOf({13, 1.55, 0.5}));  // under the next flight
}

// In plan the stringers of the two flights overlap.
TEST_F(StairsHostTest, ABalusterInANarrowWellStandsOnTheLowerStringer) {
  const ElementId first = addRun({0, 0, 0}, {5, 0, 0}).getId(), second = addRun({5, 3.2, 3}, {0, 3.2, 3}).getId();
  edit([&] { StairsLanding::createAutomaticLanding(&document, first, second); });
  scope->commit();
  const auto helper = RailingHostHelper::create(stairs);
  const Owner<Geometry> stringers = helper->getHostGeometry();
  for (const double x : {1., 2., 3.}) {
    const auto foot =
        helper->getBalusterElevationAtPoint({x, 1.6, (1 + x) / 2}, {1, 0, 0}, 0, {0.5, 3}, stringers.get());
    ASSERT_TRUE(foot);
    EXPECT_NEAR(foot->elevation, (1 + x) / 2, 0.1);
  }
}

}  // namespace
