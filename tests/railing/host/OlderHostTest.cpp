/*
 * Checks how railings and sketched paths follow an older stairs: their heights over treads and
 * landings, the rails in plan, the feet and tops of balusters, and what becomes of a railing that
 * is copied, mirrored or parted from its host. A test draws flights or single risers into the
 * sketch and finishes it, which leaves a railing on either side; then it reads the railings, a
 * drawing, or a path laid on the stairs. The upper floor is at 4 unless a test moves it, and a
 * riser is that height divided by the number of risers.
 */
#include "../symbol/Balusters.h"
#include "Paths.h"
#include "TolvaneDB/CopyElements.h"
#include "TolvaneDB/MoveElements.h"
#include "TolvaneDB/PasteHelper.h"
#include "fixtures/Drawings.h"
#include "fixtures/Inspector.h"
#include "fixtures/OlderStairs.h"
#include "railing/host/VerticalRay.h"
#include "railing/rail/ContinuousRail.h"
#include "railing/rail/ContinuousRailJoinInfo.h"
#include "railing/type/HandRailType.h"
#include "railing/type/TopRailType.h"

namespace {

class OlderHostTest : public OlderStairsTest {
 protected:
  static constexpr ElementId railsBelow{-2000128}, railsAbove{-2000132}, handRailsBelow{-2000947},
      handRailsAbove{-2000951}, topRailsBelow{-2000946}, topRailsAbove{-2000950};

  // finish() has to come first, because the loop can change the type only of railings that are in
  // the document by then.
  void finishWithRailings(ElementId railingType) {
    finish();
    for (BaseRailing* each : document.all<BaseRailing>()) each->changeTypeId(railingType);
    regenerate();
  }
  // The index is a place in the document's present list, so it can mean another railing once one
  // has been deleted.
  BaseRailing& railing(int i) const { return *document.all<BaseRailing>()[i]; }

  // Flattens the lines of each top rail to height 0 and counts how many line ends print as the
  // same point. In a closed outline at least two ends meet at each point, so a count of one is a
  // gap. Four different points are asked for as well, since an empty drawing would show no gap
  // either.
  void expectClosedTopRailsInPlan() {
    const DBViewPlan& plan = addPlan(document, upper);
    for (const int side : {0, 1}) {
      std::map<std::string, int> ends;
      for (const Drawing::Line& line : Drawing(*plan.getGRep_Impl(railing(side).getTopRail())).lines)
        for (const XYZ& end : line.curve->getEnds()) ++ends[show(atHeight(end, 0))];
      EXPECT_GE(ends.size(), 4u);
      for (const auto& [point, count] : ends) EXPECT_GE(count, 2) << point;
    }
  }
};

TEST_F(OlderHostTest, OnMoreThanHalfATurnRailsBreakWhereTheStairsDoes) {
  document.get<Level>(upper)->setElevation(10);
  stairs().setParameterValue(ElementId(StairsParameter::desiredNumberOfRisers), IntegerParameterValue(20));
  // The arc sweeps 3.8 radians, where half a turn is 3.14, so its end has come round past the
  // point opposite its start.
  sketch().run(GArc({}, 5, {1, 0, 0}, {0, 1, 0}, 0, 3.8));
  finishWithRailings(BarRailingType(document).id);
  transaction.commit();
  DBViewPlan& plan = addPlan(document, ground);
  for (const double cutHeight : {2.2, 7.2}) {
    setCutHeight(plan, cutHeight);
    const Drawing drawing(plan);
    // On an even climb the share of rail below the cut equals the share of the height: a cut at
    // 2.2 of 10 should leave about 0.22 below, one at 7.2 about 0.72.
    EXPECT_NEAR(drawing.lengthOf({railsBelow}) / drawing.lengthOf({railsBelow, railsAbove}), cutHeight / 10, 0.05);
  }
}

TEST_F(OlderHostTest, AHandRailShowsAtEveryCutHeight) {
  drawLShape();
  auto& railingType = *document.get<BaseRailingAttr>(defaultRailingType(document));
  HandRailType& handRail = *HandRailType::create(&document, {}, 2.5, {});
  handRail.setOffset(0.3);
  railingType.setPrimaryHandRailTypeId(handRail.getId());
  railingType.setPrimaryHandRailPosition(HandRailPosition::Left);
  finishWithRailings(railingType.getId());
  transaction.commit();
  DBViewPlan& plan = addPlan(document, ground);
  for (double cutHeight = 1.2; cutHeight < 4; cutHeight += 0.5) {
    setCutHeight(plan, cutHeight);
    // The inner side of the L is 3 + 3 long and the outer one 6 + 6, so 36 is twice both together.
    // Lines below and above the cut are added up, so a piece that went missing at some height
    // would show as a shorter sum.
    EXPECT_NEAR(Drawing(plan).lengthOf({handRailsBelow, handRailsAbove}), 4 * 9, 1.5) << cutHeight;
  }
}

// The mark ends beside the inner corner, where both flights meet in plan.
TEST_F(OlderHostTest, RailsBeyondAnInnerCornerAreOverhead) {
  // With treads 1 deep, the flights of 6 and 11 have 7 and 12 risers, 19 in all. Each rises 0.5,
  // which puts the landing at 3.5, above all three cuts.
  document.get<Level>(upper)->setElevation(9.5);
  stairs().setParameterValue(ElementId(StairsParameter::desiredNumberOfRisers), IntegerParameterValue(19));
  stairs().setTreadWidth(5);
  sketch().run(GLine({0, 0, 0}, {6, 0, 0}));
  sketch().run(GLine({8.5, -2.7, 0}, {8.5, -13.7, 0}));
  auto& railingType = *document.get<BaseRailingAttr>(defaultRailingType(document));
  HandRailType& handRail = *HandRailType::create(&document, {}, 2.5, {});
  handRail.setOffset(0.1);
  railingType.setPrimaryHandRailTypeId(handRail.getId());
  railingType.setPrimaryHandRailPosition(HandRailPosition::LeftAndRight);
  finishWithRailings(railingType.getId());
  transaction.commit();
  DBViewPlan& plan = addPlan(document, ground);
  for (const double cutHeight : {1.7, 2.2, 2.7}) {
    setCutHeight(plan, cutHeight);
    for (const Drawing::Line& line : Drawing(plan).lines) {
      const XYZ middle = line.curve->evaluate(0.5, true);
      // The first flight ends at x = 6 and the second, 5 wide about 8.5, begins there. A rail
      // drawn as below the cut from 5.8 on would therefore belong to the landing or the upper
      // flight, which none of the cuts reaches.
      if (line.category == handRailsBelow || line.category == topRailsBelow) EXPECT_LT(middle.x, 5.8) << show(middle);
      if (line.category == handRailsAbove || line.category == topRailsAbove) EXPECT_GT(middle.x, 2.2) << show(middle);
    }
  }
}

TEST_F(OlderHostTest, ARailThatTurnsBackOnTheStairsHasAClosedOutline) {
  drawStraight();
  finishWithRailings(defaultRailingType(document));
  // The path climbs to x = 6, crosses over and comes down again beside itself, so one rail has
  // both an upward and a downward stretch.
  const CurveLoop path = polyline({{0, -1, 0}, {6, -1, 0}, {6, 1, 0}, {0, 1, 0}});
  railing(0).setPath(&path);
  transaction.commit();
  expectClosedTopRailsInPlan();
}

// Its path has a short piece beside a corner, of which one edge of the rail has nothing.
TEST_F(OlderHostTest, ARailBesideAMovedRiserHasAClosedOutline) {
  sketch().run(GLine({0, 0, 0}, {3, 0, 0}));
  sketch().run(GLine({3, 6, 0}, {0, 6, 0}));
  finishWithRailings(defaultRailingType(document));
  // The sketch is opened again when the railings already exist, so the second finish() has to
  // bring the moved riser into paths that were laid out for equal treads.
  stairs().getSketch()->startEditing();
  moveRiser(2, {0.2, 0, 0});
  finish();
  transaction.commit();
  expectClosedTopRailsInPlan();
}

TEST_F(OlderHostTest, ASmoothedRailWithFilletsHasAClosedOutline) {
  drawLShape();
  auto& railingType = *document.get<BaseRailingAttr>(defaultRailingType(document));
  // Smoothing is set on the railing type and the fillet on the top rail type that it names, so
  // both have to be changed for the two to meet in one corner.
  railingType.setTangentConnectionSmoothing(BaseRailingAttr::Smooth);
  auto& topRail = *document.get<TopRailType>(railingType.getTopRailTypeId());
  topRail.setDefaultContinuousRailJoinType(RailTypeDefaultJoinOption::Fillet);
  topRail.setFilletRadius(0.3);
  finishWithRailings(railingType.getId());
  transaction.commit();
  expectClosedTopRailsInPlan();
}

TEST_F(OlderHostTest, ARailingThatGoesOnOntoTheFloorsStandsOnThem) {
  defaultRailingType(document);
  drawStraight();
  finish();
  CurveLoop path = polyline({{-3, 4, 0}, {-3, 1.5, 0}, {0, 1.5, 0}, {7, 1.5, 0}, {9, 1.5, 0}});
  for (const bool isReversed : {false, true}) {
    railing(0).setPath(&path);
    regenerate();
    const OwnerArr<GCurve> rail = document.get<ContinuousRail>(railing(0).getTopRail())->getPath();
    const double height = railing(0).getBaseRailingAttr()->getTopRailHeight();
    EXPECT_NEAR(rail.front()->getEnd(0).z, height, 1e-6) << isReversed;
    EXPECT_NEAR(rail.back()->getEnd(1).z, 4 + height, 1e-6) << isReversed;
    // The second pass draws the same path from the upper floor down, and the rail's own path is
    // still expected to begin at the lower floor.
    path.flip();
  }
  transaction.commit();
}

TEST_F(OlderHostTest, ASketchRisesWithTheFlightsAndIsLevelOverTheLanding) {
  drawLShape();
  finish();
  CurveLoop sketch = polyline({{-2, 1, 0}, {1.2, 1, 0}, {4, 1, 0}, {4, 6, 0}});
  // The line starts one riser up, at 0.5, and gains 0.5 per tread: at x = 1.2 it is at 0.5 + 0.6 =
  // 1.1, at x = 3 on the landing's height of 2. In the corner it breaks off and goes on one riser
  // higher, at 2.5, since the second flight's line starts at the top of its first riser, too.
  // Flipped, the same points come in reverse order.
  EXPECT_EQ(show(layOn(stairs(), sketch)),
            "(-2,1,0.5)-(0,1,0.5)-(1.2,1,1.1)-(3,1,2)-(4,1,2) (4,1,2.5)-(4,1.5,2.5)-(4,4.5,4)-(4,6,4)");
  sketch.flip();
  EXPECT_EQ(show(layOn(stairs(), sketch)),
            "(4,6,4)-(4,4.5,4)-(4,1.5,2.5)-(4,1,2.5) (4,1,2)-(3,1,2)-(1.2,1,1.1)-(0,1,0.5)-(-2,1,0.5)");
}

TEST_F(OlderHostTest, ARailingIsLevelOverALandingIntoWhichAFlightReaches) {
  type().setMinTreadDepth(1.1);
  // Three treads of 1.1 take this flight to x = 3.3, while the next one, 3 wide about x = 4.5,
  // already begins at x = 3, so the first reaches 0.3 into the landing before it.
  sketch().run(GLine({0, 0, 0}, {3.3, 0, 0}));
  sketch().run(GLine({4.5, 1.5, 0}, {4.5, 4.8, 0}));
  finish();
  EXPECT_EQ(show(layOn(stairs(), polyline({{3.3, -1.5, 0}, {6, -1.5, 0}, {6, 1.5, 0}, {6, 4.8, 0}}))),
            "(3.3,-1.5,2)-(6,-1.5,2)-(6,1.5,2) (6,1.5,2.5)-(6,4.8,4)");
}

TEST_F(OlderHostTest, ARailingIsLevelOverALandingWhoseFlightsCrossAtTheInnerCorner) {
  drawLShape();
  finish();
  // Half the width is now 1.7, so the first flight reaches to y = 1.7 although the second starts
  // at 1.5, and the second reaches back to x = 2.8 although the first ends at 3.
  stairs().setTreadWidth(3.4);
  regenerate();
  EXPECT_EQ(show(layOn(stairs(), polyline({{3, -1.7, 0}, {6.2, -1.7, 0}, {6.2, 1.5, 0}, {6.2, 4.5, 0}}))),
            "(3,-1.7,2)-(6.2,-1.7,2)-(6.2,1.5,2) (6.2,1.5,2.5)-(6.2,4.5,4)");
}

TEST_F(OlderHostTest, ARailingClimbsOnBesideFlightsThatGotNarrower) {
  drawLShape();
  finish();
  const CurveLoop onSides = polyline({{0, -1.5, 0}, {3, -1.5, 0}, {6, -1.5, 0}, {6, 1.5, 0}, {6, 4.5, 0}});
  const std::string drawn = show(layOn(stairs(), onSides));
  // The sides move in from 1.5 to 1.4, which leaves the path 0.1 outside both flights. It must get
  // the same heights as when it ran along their edges.
  stairs().setTreadWidth(2.8);
  regenerate();
  EXPECT_EQ(show(layOn(stairs(), onSides)), drawn);
}

// It runs along the last riser of the first flight there, on a tread of the second one.
TEST_F(OlderHostTest, ARailingAtAnInnerCornerStaysWhenTheFlightsReachOverEachOther) {
  drawLShape();
  finish();
  // At 4.5 the path ends with the second flight, at 3.7 in the middle of a tread.
  for (const double end : {4.5, 3.7}) {
    const CurveLoop sketch = polyline({{0, 1.5, 0}, {3, 1.5, 0}, {3, end, 0}});
    // The pass before leaves the width at 4, so it is set back to 3 before the text to compare
    // with is taken.
    stairs().setTreadWidth(3);
    regenerate();
    const std::string drawn = show(layOn(stairs(), sketch));
    for (const double width : {3.1, 4.}) {
      stairs().setTreadWidth(width);
      regenerate();
      EXPECT_EQ(show(layOn(stairs(), sketch)), drawn) << width;
    }
  }
}

TEST_F(OlderHostTest, ARailingInAWellClimbsWithTheNearerFlight) {
  sketch().run(GLine({0, 0, 0}, {3, 0, 0}));
  // The flights have 4 and 5 risers, so each is 4 / 9 = 0.4444 high. The lower one goes from
  // 0.4444 to 4 * 0.4444 = 1.7778, the upper one from 2.2222 to 4. With a width of 3 the well lies
  // between y = 1.5 and y = 2.
  sketch().run(GLine({3, 3.5, 0}, {-1, 3.5, 0}));
  finish();
  EXPECT_EQ(show(layOn(stairs(), polyline({{0, 1.6, 0}, {3, 1.6, 0}}))), "(0,1.6,0.4444)-(3,1.6,1.7778)");
  EXPECT_EQ(show(layOn(stairs(), polyline({{3, 1.9, 0}, {-1, 1.9, 0}}))), "(3,1.9,2.2222)-(-1,1.9,4)");
  // At 1.75 both flights are equally near. The path from 0 to 3 is expected on the lower one and
  // the path from 3 to -1 on the upper one, so that each rises in the direction in which it was
  // drawn.
  EXPECT_EQ(show(layOn(stairs(), polyline({{0, 1.75, 0}, {3, 1.75, 0}}))), "(0,1.75,0.4444)-(3,1.75,1.7778)");
  EXPECT_EQ(show(layOn(stairs(), polyline({{3, 1.75, 0}, {-1, 1.75, 0}}))), "(3,1.75,2.2222)-(-1,1.75,4)");
}

// The line between the flights is a side of both, and that of the upper one is the longer.
TEST_F(OlderHostTest, WithoutAWellARailingClimbsTheFirstFlightToo) {
  sketch().run(GLine({0, 0, 0}, {3, 0, 0}));
  sketch().run(GLine({3, 3, 0}, {-1, 3, 0}));
  finish();
  EXPECT_EQ(show(layOn(stairs(), polyline({{0, 1.5, 0}, {3, 1.5, 0}, {-1, 1.5, 0}}))),
            "(0,1.5,0.4444)-(3,1.5,1.7778) (3,1.5,2.2222)-(-1,1.5,4)");
  // Starting halfway along the lower flight gives 0.4444 + 1.5 * 0.4444 = 1.1111, not a height of
  // the upper flight beside it.
  EXPECT_EQ(show(layOn(stairs(), polyline({{1.5, 1.5, 0}, {3, 1.5, 0}, {-1, 1.5, 0}}))),
            "(1.5,1.5,1.1111)-(3,1.5,1.7778) (3,1.5,2.2222)-(-1,1.5,4)");
  // Drawn towards -1, this line belongs to the upper flight: 2.5 treads beyond its start at x = 3
  // the height is 2.2222 + 2.5 * 0.4444 = 3.3333.
  EXPECT_EQ(show(layOn(stairs(), polyline({{0.5, 1.5, 0}, {-1, 1.5, 0}}))), "(0.5,1.5,3.3333)-(-1,1.5,4)");
}

TEST_F(OlderHostTest, ARailingClimbsBetweenFlightsThatTouchOrReachOverEachOther) {
  sketch().run(GLine({0, 0, 0}, {3, 0, 0}));
  sketch().run(GLine({4.2, -3.5, 0}, {-0.8, -3.5, 0}));
  finishWithRailings(defaultRailingType(document));
  // The axes are 3.5 apart, so a width of 3 leaves a well of 0.5, 3.5 makes the flights touch, and
  // 3.6 and 4 let them overlap by 0.1 and 0.5.
  for (const double width : {3., 3.5, 3.6, 4.}) {
    stairs().setTreadWidth(width);
    regenerate();
    const CurveLoop path = layOn(stairs(), *railing(0).getPathLoop(false, true));
    // An XYZ serves here only to print three heights at once: one riser of 0.4 at the start, four
    // risers or 1.6 where the first flight ends, and 4 at the top.
    EXPECT_EQ(show(XYZ(path.first()->getEnd(0).z, path.getCurve(1)->getEnd(0).z, path.last()->getEnd(1).z)),
              "(0.4,1.6,4)")
        << width << show(path);
  }
}

TEST_F(OlderHostTest, BalustersStandOnTheTreads) {
  drawStraight();
  finishWithRailings(BarRailingType(document).id);
  const CurveLoop downwards = polyline({{6.9, -1, 0}, {0.1, -1, 0}});
  railing(1).setPath(&downwards);
  regenerate();
  for (const int i : {0, 1}) {
    const std::vector<Baluster> bars = balustersOf(railing(i));
    EXPECT_GE(bars.size(), 12u);
    // A foot at x = 2.3 is on the third tread, at 3 * 0.5 = 1.5. Feet right at a riser are passed
    // over, because either tread could claim them.
    for (const Baluster& bar : bars)
      if (std::abs(std::remainder(bar.foot.x, 1)) > 1e-6)
        EXPECT_NEAR(bar.foot.z, std::ceil(bar.foot.x) * 0.5, 1e-6) << show(bar.foot);
  }
}

// As round the corner of a winder, where one line of the path passes narrow treads and deep ones.
TEST_F(OlderHostTest, BalustersStandOnTreadsOfDifferentDepths) {
  // The tread from 2 to 6 is four times as deep as the others, so a height taken from an even
  // slope between the ends would miss the treads.
  const std::vector<double> risers{0, 1, 2, 6, 7, 8, 9, 10};
  for (const double y : {1.5, -1.5}) sketch().boundary({0, y, 0}, {10, y, 0});
  for (const double x : risers) sketch().riser({x, 1.5, 0}, {x, -1.5, 0});
  finishWithRailings(BarRailingType(document).id);
  for (const int i : {0, 1}) {
    const std::vector<Baluster> bars = balustersOf(railing(i));
    EXPECT_GE(bars.size(), 18u);
    for (const Baluster& bar : bars) {
      // This finds the first riser not before the foot, and its index is the number of risers
      // already climbed: a foot at 4 finds the riser at 6, index 3, so its tread is at 1.5. The
      // small allowance keeps a foot that lies on a riser with that riser, where the next line
      // passes it over.
      const auto next = std::ranges::lower_bound(risers, bar.foot.x - 1e-6);
      if (std::abs(*next - bar.foot.x) > 1e-6) EXPECT_NEAR(bar.foot.z, 0.5 * (next - risers.begin()), 1e-6);
    }
  }
}

// Turned, so that no box round a piece of the rail is as narrow as the piece.
TEST_F(OlderHostTest, BalustersEndUnderTheTopRailInACorner) {
  addBarSymbol(document, FamilySymbol::balusterCategory, "bar", 0.06);
  addRailProfile(document, "rail", 0.2);
  drawLShape();
  finishWithRailings(defaultRailingType(document));
  ASSERT_EQ(transformElements(document, {stairsId}, rotationAbout(GLine({}, zAxis), 0.7)), ErrCode::ok);
  for (const int i : {0, 1}) {
    const Element& rail = *document.getElement(railing(i).getTopRail());
    const Geometry& solid = *document.getElement(static_cast<const ContinuousRail&>(rail).getSymbolId())->getGeometry();
    EXPECT_GE(balustersOf(railing(i)).size(), 12u);
    for (const Baluster& bar : balustersOf(railing(i))) {
      // The height at which the ray meets the rail must be that of the bar's top. If it meets
      // nothing, the top is compared with 0, which a bar that ends above the ground fails.
      const auto underside = castVerticalRay(solid, bar.foot, true);
      EXPECT_NEAR(bar.top, underside ? underside->elevation : 0, 1e-3) << show(bar.foot);
    }
  }
}

// The solids of the stairs are made anew, and differ in the last digit.
TEST_F(OlderHostTest, ALookAfterALoadMovesNoBalusterOnAStringer) {
  drawLShape();
  finishWithRailings(BarRailingType(document).id);
  // Turning by 0.7 radians leaves coordinates that are not round numbers, so that rounding can
  // show in their last digits.
  ASSERT_EQ(transformElements(document, {stairsId}, rotationAbout(GLine({}, zAxis), 0.7)), ErrCode::ok);
  for (const double elevation : {4.3, 4.7, 5.1}) {
    document.get<Level>(upper)->setElevation(elevation);
    // The railings change their direction at each height, so the three passes don't all look at
    // the same one.
    for (const int i : {0, 1}) railing(i).flip();
    regenerate();
    EXPECT_NO_THROW(Inspector().requireSameWhenLoaded(document)) << elevation;
  }
}

// Where the stringer bends, either of its faces might tell the slope of a baluster's foot.
TEST_F(OlderHostTest, ALookAfterALoadTurnsNoBalusterFootAtABend) {
  document.get<Level>(upper)->setElevation(8);
  stairs().setParameterValue(ElementId(StairsParameter::desiredNumberOfRisers), IntegerParameterValue(14));
  stairs().setParameterValue(ElementId(StairsParameter::actualTreadDepth), DoubleParameterValue(11. / 12));
  // The flights run towards negative y, and distances count from the foot of the first: its 7
  // treads of 11 / 12 end at 6.4167, and the second flight starts 3.446 further on.
  const auto at = [](double distance) { return XYZ(-0.0625, -3.38 - distance, 0); };
  sketch().run(GLine(at(0), at(7 * 11. / 12)));
  sketch().run(GLine(at(7 * 11. / 12 + 3.446), at(11 * 11. / 12 + 3.446)));  // behind a landing
  finishWithRailings(BarRailingType(document).id);
  for (const int i : {0, 1}) railing(i).flip();
  regenerate();
  // Deeper treads stretch the flights under railings that are already there, so each depth puts
  // the bends of the stringer elsewhere among the balusters.
  for (const double treadDepth : {1.323, 1.35, 1.368}) {
    stairs().setParameterValue(ElementId(StairsParameter::actualTreadDepth), DoubleParameterValue(treadDepth));
    regenerate();
    EXPECT_NO_THROW(Inspector().requireSameWhenLoaded(document)) << treadDepth;
  }
}

TEST_F(OlderHostTest, MirroredWithTheStairsRailingsChangeSides) {
  drawLShape();
  finishWithRailings(BarRailingType(document).id);
  const std::vector<Baluster> before = balustersOf(railing(0));
  const int side = railing(0).getRegisteredLocation();
  const Trf mirror{{1, 0, 0}, {0, -1, 0}, {0, 0, 1}, {}};
  ASSERT_EQ(transformElements(document, {stairsId, railing(0).getId(), railing(1).getId()}, mirror), ErrCode::ok);
  // The location is 0 or 1 for the two sides, and a mirror image swaps them, so the railing has to
  // be registered on the other one.
  EXPECT_EQ(railing(0).getRegisteredLocation(), 1 - side);
  const std::vector<Baluster> after = balustersOf(railing(0));
  ASSERT_EQ(after.size(), before.size());
  // Equal indices are compared, so the balusters must keep their order along the path as well as
  // their mirrored places.
  for (std::size_t i = 0; i < after.size(); ++i)
    EXPECT_EQ(show(after[i].foot), show(mirror.transformPoint(before[i].foot)));
}

TEST_F(OlderHostTest, ARailingThatLeavesIsNoLongerRegisteredAndOutlivesTheStairs) {
  drawStraight();
  finishWithRailings(BarRailingType(document).id);
  const std::string path = showPath(railing(0));
  railing(0).removeHost();
  regenerate();
  EXPECT_FALSE(railing(0).isRegisteredRailing());
  EXPECT_EQ(stairs().getRegisteredRailings(), Arr<ElementId>{railing(1).getId()});
  document.deleteElementAndChildren(stairsId);
  regenerate();
  // The railing that stayed registered goes with the stairs as its child, so index 0 still finds
  // the one that left.
  ASSERT_EQ(document.all<BaseRailing>().size(), 1u);
  EXPECT_EQ(showPath(railing(0)), path);
}

TEST_F(OlderHostTest, APastedRailingTakesAnEqualStairsOrNone) {
  drawStraight();
  finishWithRailings(BarRailingType(document).id);
  const auto paste = [&](ElementId id, const XYZ& shift) {
    Trf trf;
    trf.setToTranslation(shift);
    crs::Map<ElementId, ElementId> copies;
    EXPECT_EQ(pasteElements(&document, {id}, trf, copies), ErrCode::ok);
    return copies[id];
  };
  // One copy of the stairs lies 10 away and the other exactly on the original, so only the second
  // can be an equal host for a railing pasted in place.
  const ElementId beside = paste(stairsId, {0, 10, 0}), twin = paste(stairsId, {});
  BaseRailing& copy = *document.get<BaseRailing>(paste(railing(0).getId(), {}));
  EXPECT_EQ(copy.getHostId(), stairsId);

  const auto offerInPlaceOfHost = [&](const ElementIdSet& others) {
    const FindNewHostArgs args{.newIds = {}, .parents = others, .canKeepDummyHost = false};
    EXPECT_EQ(copy.getPasteHelper()->replaceDummyParents(&document, {copy.getHostId()}, &args), ErrCode::ok);
    regenerate();
  };
  offerInPlaceOfHost({beside, twin});
  EXPECT_EQ(copy.getHostId(), twin);
  EXPECT_EQ(copy.getRegisteredLocation(), railing(0).getRegisteredLocation());
  // The host is now the twin, and all that is offered for it is a stairs elsewhere. With no dummy
  // host to fall back on, the copy must end up without a host, and the twin must strike it off its
  // list.
  offerInPlaceOfHost({beside});
  EXPECT_FALSE(copy.railingHasHost());
  EXPECT_EQ(std::ranges::count(document.get<Stairs_Legacy>(twin)->getRegisteredRailings(), copy.getId()), 0);
}

TEST_F(OlderHostTest, ACopiedRailingGoesWhereItIsPut) {
  drawStraight();
  finishWithRailings(BarRailingType(document).id);
  const std::string original = showPath(railing(0));
  Owner<CurveLoop> beside = railing(0).getPathLoop(false, true);
  const XYZ shift(0, 5, 0);
  beside->move(shift);
  crs::Map<ElementId, ElementId> copies;
  EXPECT_EQ(pasteElements(&document, {railing(0).getId()}, {.origin = shift}, copies), ErrCode::ok);
  const BaseRailing& copy = *document.get<BaseRailing>(copies[railing(0).getId()]);
  // The path taken from the hosted railing starts at the height of the stairs there. The copy is
  // expected to keep its shape but to start at height 0, so the loop is lowered by the height of
  // its first point.
  beside->move({0, 0, -beside->first()->getEnd(0).z});
  EXPECT_EQ(showPath(copy), show(beside));
  EXPECT_EQ(showPath(railing(0)), original);
  EXPECT_TRUE(railing(0).isRegisteredRailing());
  // Turning the stairs round would change a railing that still followed it, so an unchanged path
  // shows that the copy is on its own.
  stairs().flipStairsOrientation();
  regenerate();
  EXPECT_EQ(showPath(copy), show(beside));
}

TEST_F(OlderHostTest, ARoundedCornerOfARailIsInEachCopy) {
  drawLShape();
  finishWithRailings(defaultRailingType(document));
  ElementIdSet railings;
  for (const BaseRailing* each : document.all<BaseRailing>()) {
    railings.insert(each->getId());
    auto& rail = *document.get<ContinuousRail>(each->getTopRail());
    // A join is filed under the two parts of the rail that meet in the corner. They are looked up
    // again in each copy below, since a copy has parts of its own.
    const auto [a, b] = findCornersInPlan(rail).at(0);
    setPositionLocked(rail, false);
    ContinuousRailJoinInfoCell::createCellIfNecessary(&rail)->updateJoinInfo(a, b, RailJoinOption::Fillet, 0.2);
  }
  regenerate();
  // The railings are pasted once without their host and once along with it, and the fillet has to
  // survive both ways.
  for (const bool withStairs : {false, true}) {
    ElementIdSet ids = railings;
    if (withStairs) ids.insert(stairsId);
    crs::Map<ElementId, ElementId> copies;
    EXPECT_EQ(pasteElements(&document, ids, {.origin = {0, 50, 0}}, copies), ErrCode::ok);
    regenerate();
    for (const ElementId id : railings) {
      const auto& rail = *document.get<ContinuousRail>(document.get<BaseRailing>(copies[id])->getTopRail());
      const auto [a, b] = findCornersInPlan(rail).at(0);
      EXPECT_TRUE(ContinuousRailJoinInfoCell::getCell(&rail)->hasJoinInfo(a, b)) << withStairs;
    }
  }
}

// On one side of the stairs the posts lie a little beyond the outermost risers, on the other between them.
TEST_F(OlderHostTest, PostsAtAskewRisersStandOnTheOutermostTreads) {
  // The first and last risers slant outwards by 0.4 towards y = -1.5, so the outermost treads are
  // 1 deep on one side and 1.4 on the other.
  for (const double x : {0, 1, 2, 3, 4, 5, 6, 7})
    sketch().riser({x, 1.5, 0}, {x == 0 ? -0.4 : x == 7 ? 7.4 : x, -1.5, 0});
  sketch().boundary({0, 1.5, 0}, {7, 1.5, 0});
  sketch().boundary({-0.4, -1.5, 0}, {7.4, -1.5, 0});
  const BarRailingType bars(document);
  finishWithRailings(bars.id);
  for (const int side : {0, 1}) {
    const std::vector<Baluster> posts = balustersOf(railing(side), bars.post);
    ASSERT_EQ(posts.size(), 2u);
    // Eight risers on a height of 4 make 0.5 each. The first tread is thus at 0.5 and the seventh
    // at 3.5, and a post at 0 or 4 would be standing on a floor instead.
    EXPECT_NEAR(posts[0].foot.z, 0.5, 1e-6) << show(posts[0].foot);
    EXPECT_NEAR(posts[1].foot.z, 3.5, 1e-6) << show(posts[1].foot);
  }
}

TEST_F(OlderHostTest, BalustersATreadGoOnWhereAnArcWasDrawnInPieces) {
  drawCurved();
  const BarRailingType bars(document);
  auto& type = *document.get<BaseRailingAttr>(bars.id);
  // With breaks and corner posts switched off, a joint between two pieces gives the pattern no
  // cause to start afresh.
  type.getBalusterPattern()->setBreakPattern(BreakPatternCondition::Never);
  type.getPostPattern()->setCornerPostCondition(BreakCornerCondition::Never);
  type.getBalusterPlacement()->setUseBalusterPerTreadOnStairs(true);
  type.getBalusterPlacement()->setBalusterPerTreadNumber(1);
  type.getBalusterPlacement()->setBalusterPerTreadFamilyId(bars.bar);
  finishWithRailings(bars.id);
  // Through points that were rounded to a tenth of a millimetre, which leaves each piece a centre of its own.
  const auto pointAt = [](double angle) {
    constexpr double grain = 0.0001 / metresPerFoot;
    return XYZ(std::round(4.5 * std::cos(angle) / grain), std::round(4.5 * std::sin(angle) / grain), 0) * grain;
  };
  for (const int pieces : {1, 2, 3}) {
    CurveLoop path;
    // The whole turn covers 7 treads of 0.2 radians. Two pieces meet at 0.7, in the middle of the
    // fourth tread and right where its baluster belongs; three meet at 0.4667 and 0.9333, off the
    // middle of a tread.
    const double turn = 1.4 / pieces;
    for (int i = 0; i < pieces; ++i)
      path.append(GArc::create3PntArc(pointAt(i * turn), pointAt((i + 0.5) * turn), pointAt((i + 1) * turn)));
    railing(0).setPath(&path);
    regenerate();
    const std::vector<Baluster> balusters = balustersOf(railing(0), bars.bar);
    ASSERT_EQ(balusters.size(), 7u) << pieces;
    for (std::size_t i = 0; i < balusters.size(); ++i) {
      const XYZ& foot = balusters[i].foot;
      // The balusters belong in the middle of their treads, at 0.1, 0.3 and so on up to 1.3,
      // however many pieces the arc has. The tolerance of 5e-4 radians leaves room for the rounded
      // points.
      EXPECT_NEAR(std::atan2(foot.y, foot.x), 0.1 + 0.2 * static_cast<double>(i), 5e-4) << pieces << show(foot);
    }
  }
}

}  // namespace
