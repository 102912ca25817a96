#include "SketchedSolids.h"
#include "fixtures/Drawings.h"
#include "fixtures/OlderDocument.h"
#include "frame/AscendraFailures.h"
#include "frame/BuiltInParameters.h"
#include "railing/host/VerticalRay.h"

namespace {

constexpr int noStringers = 0, bothSides = 1, leftSide = 2, onlyMiddle = 3, rightSide = 4, sidesAndMiddle = 7;
constexpr ElementId stairsAboveCut(-2000935), stringersAboveCut(-2000124);

// The inner corners of the steps lie on z = x / 2 - 0.25, the lower edge of a stringer that far below them. The floor
// takes a triangle off.
const double slopeCosine = 1 / std::hypot(1, 0.5), belowSteps = 0.5 / slopeCosine;
const double underFloor = std::pow(0.25 + belowSteps, 2);
double plateArea(int treads) { return treads * (belowSteps + 0.25); }
double bandArea(int treads) { return treads * 1.25 / slopeCosine; }

double volumeOfOlderStairs(const Stairs_Legacy& stairs) {
  double volume = 0;
  stairs.getStairsSym_Legacy()->getGeometry()->computeVolume(volume);
  return volume;
}

TEST(OldestStairsDocuments, EndAtTheirTopWhenAnOffsetIsTakenBack) {
  const auto document = OlderDocument("stairs/oldest-stairs").load();
  Stairs_Legacy& stairs = *document->all<Stairs_Legacy>()[0];
  for (const double offset : {0.15, 0.}) {
    Transaction transaction(document.get(), "offset");
    stairs.setParameterValue(ElementId(StairsParameter::topLevelOffset), DoubleParameterValue(offset));
    ASSERT_EQ(transaction.commit(), TransactionStatus::Committed);
  }
  EXPECT_DOUBLE_EQ(stairs.getRiserHeight(), 0.5);
}

// The flights touch in the corner, so that their sides cross there when they get wider.
TEST(OldestStairsDocuments, TakeAnotherWidth) {
  const auto document = OlderDocument("stairs/oldest-l-stairs").load();
  Stairs_Legacy& stairs = *document->all<Stairs_Legacy>()[0];
  const double width = stairs.getWidth(), volume = volumeOfOlderStairs(stairs);
  for (const double wider : {0.5, -0.5, 0.}) {
    Transaction transaction(document.get(), "width");
    stairs.setTreadWidth(width + wider);
    ASSERT_EQ(transaction.commit(), TransactionStatus::Committed) << wider;
    EXPECT_GT((volumeOfOlderStairs(stairs) - volume) * wider, wider == 0 ? -1e-6 : 0.1) << wider;
  }
  EXPECT_NEAR(volumeOfOlderStairs(stairs), volume, 1e-6);
}

TEST(OldestStairsDocuments, HaveTheirStringersAndFollowAnEdit) {
  const double straightPlate = 0.2 * (plateArea(7) - underFloor);
  // The lower flight reaches 0.2 under the landing, the upper one stands on the lower edge of its frame.
  const double turningPlate =
      0.2 * (plateArea(6) - underFloor + 0.2 * (belowSteps - 0.05) - std::pow(belowSteps - 0.5, 2));
  const double frame = 0.2 * 0.5 * 4 * 2.8;
  // Round the landing and up the second flight in one piece: the length of its middle line.
  const double outerBand = 1.25 * (6.2 + 3 / slopeCosine + 0.125 * (0.5 - 2 * std::tan(std::atan(0.5) / 2)));
  const struct {
    const char *name, *ofStairs;
    int position, isOpen;
    double volume;
  } cases[] = {
      {"stairs/oldest-stairs", "", bothSides, 0, 0.4 * (bandArea(7) - underFloor)},
      {"stairs/oldest-stairs", "m_version = 0", leftSide, 0, 0.2 * (bandArea(7) - underFloor)},
      {"stairs/oldest-stairs", "m_useOldStringerHeightDef = true", bothSides, 0, 0.4 * (7 * 1.25 - 0.25)},
      {"stairs/oldest-stairs", "", bothSides, 1, 2 * straightPlate},
      {"stairs/oldest-stairs", "m_version = 1", onlyMiddle, 0, straightPlate},
      {"stairs/oldest-l-stairs", "m_version = 2", bothSides, 0, 0.2 * (bandArea(9) - 2 * underFloor + outerBand)},
      {"stairs/oldest-l-stairs", "", sidesAndMiddle, 1, 3 * turningPlate + frame},
      {"stairs/oldest-l-stairs", "", onlyMiddle, 0, turningPlate + frame},
  };
  for (const auto& [name, ofStairs, position, isOpen, volume] : cases) {
    const std::string text = std::string("Stairs_Legacy { ") + ofStairs +
                             " } StairsAttributes { param -1007234 = " + std::to_string(position) +
                             " param -1007236 = " + std::to_string(isOpen) + " }";
    SCOPED_TRACE(name + (" " + text));
    const auto document = OlderDocument(name).with(text).load();
    const auto measure = [&] { return volumeOfOlderStairs(*document->all<Stairs_Legacy>()[0]); };
    const double loaded = measure();
    Transaction transaction(document.get(), "no stringers");
    document->all<StairsAttributes>()[0]->setAllStringersPosition(noStringers);
    ASSERT_EQ(transaction.commit(), TransactionStatus::Committed);
    EXPECT_NEAR(loaded - measure(), volume, 1e-6);
  }
}

class OldestStringers : public SketchedSolids {
 protected:
  OldestStringers() {
    setStoredVersion(3);
    type().setAttrVersion(2);
    type().setNosingLength(0);
    type().setStringerOffset(0.25);
    type().setAllStringersPosition(noStringers);
    type().setCutlineJagged(false);
  }
  // What they add to the bare stairs.
  double volumeOfStringers(int position, bool open) {
    type().setAllStringersPosition(noStringers);
    regenerate();
    const double bare = volumeOfOlderStairs(stairs());
    type().setAllStringersPosition(position);
    type().setOpenSideStringers(open);
    regenerate();
    return volumeOfOlderStairs(stairs()) - bare;
  }
  void drawChain(int type, std::initializer_list<XYZ> points) const {
    for (const Owner<GCurve>& line : polyline(points).relinquishCurves()) sketch().draw(type, *line);
  }
  Drawing planCutAt(double height) {
    EXPECT_EQ(transaction.commit(), TransactionStatus::Committed);
    DBViewPlan& view = addPlan(document, ground);
    setCutHeight(view, height);
    return Drawing(view);
  }
};

TEST_F(OldestStringers, ClosedOnesRunOutsideTheBoundaries) {
  drawLShape();
  finish();
  volumeOfStringers(bothSides, false);
  EXPECT_EQ(flags(), std::vector<int>());
  EXPECT_TRUE(vecAlmostEqual(box().getMin(), {0, -1.7, 0}));
  EXPECT_NEAR(box().getMax().x, 6.2, 1e-6);
}

TEST_F(OldestStringers, AnEdgeThatItsNeighboursConsumeIsReported) {
  sketch().run(GLine({0, 0, 0}, {3, 0, 0}));
  sketch().run(GLine({3, 3.2, 0}, {0, 3.2, 0}));
  finish();
  EXPECT_GT(volumeOfStringers(bothSides, false), 6);
  EXPECT_EQ(flags(), std::vector{3});
}

TEST_F(OldestStringers, ASolidThatFailsIsReported) {
  setStoredVersion(2);
  drawCurved();
  finish();
  type().setStringerThickness(1e-5);
  EXPECT_NEAR(volumeOfStringers(bothSides, false), 0, 1e-9);
  EXPECT_EQ(flags(), std::vector{3});
  type().setStringerThickness(0.2);
  EXPECT_GT(volumeOfStringers(bothSides, false), 3);
  EXPECT_EQ(flags(), std::vector<int>());
}

TEST_F(OldestStringers, AlongArcsTheyAreClosed) {
  drawCurved();
  finish();
  setStoredField("m_useOldStringerHeightDef", true);
  EXPECT_NEAR(volumeOfStringers(sidesAndMiddle, true), 0.4 * (7 * 1.25 - 0.25), 1e-3);
  setStoredField("m_useOldStringerHeightDef", false);
  EXPECT_GT(volumeOfStringers(sidesAndMiddle, true), 3.5);
  EXPECT_NEAR(box().getMax().x, 6.7, 1e-3);
  EXPECT_EQ(flags(), std::vector<int>());
}

// Along a landing that is straight, or round like the flight.
class StringersBehindAnArc : public OldestStringers, public testing::WithParamInterface<bool> {};
TEST_P(StringersBehindAnArc, ClimbOnByOneRiserBeforeTheyAreLevel) {
  setStoredVersion(2);
  constexpr double turn = 0.6, middle = 6.6;  // of the outer stringer
  const GArc flight({}, 5, {1, 0, 0}, {0, 1, 0}, 0, turn);
  const XYZ outwards = asUnitOrZero(flight.getEnd(1)), ahead = flight.unitTangent(1, true);
  sketch().run(flight);
  if (GetParam())
    sketch().run(GArc({}, 5, {1, 0, 0}, {0, 1, 0}, 2 * turn, 3 * turn));
  else
    sketch().run(GLine(flight.getEnd(1) + ahead * 3, flight.getEnd(1) + ahead * 6));
  finish();
  volumeOfStringers(bothSides, false);
  const auto topAt = [&](double distance) {
    const double angle = distance / middle;
    const XYZ point = GetParam() ? outwards * std::cos(angle) + ahead * std::sin(angle) : outwards + ahead * angle;
    const auto hit = castVerticalRay(*symbol().getGeometry(), atHeight(point * middle, 9), false);
    return hit ? hit->elevation : 0;
  };
  const double slope = 3 * 0.5 / (turn * middle), landing = 2, above = 0.5;
  EXPECT_NEAR(topAt(1) - topAt(0.2), slope * 0.8, 2e-3);
  for (const double distance : {1.5, 2.5}) EXPECT_NEAR(topAt(distance), landing + above, 1e-6);
}
INSTANTIATE_TEST_SUITE_P(, StringersBehindAnArc, testing::Bool());

TEST_F(OldestStringers, OpenOnesFollowRisersAndNosings) {
  drawStraight();
  finish();
  type().setNosingLength(0.2);
  const double upright = volumeOfStringers(leftSide, true);
  const auto edges = symbol().getGeometry()->getAllEdges();
  EXPECT_EQ(std::ranges::count(edges, VisibleType::Hidden, &Edge::getVisibleType), 7 * 4) << "those behind the risers";
  addNosing();
  EXPECT_NEAR(volumeOfStringers(leftSide, true), upright, 1e-6);
  type().setRiserType(2);
  EXPECT_NEAR(volumeOfStringers(leftSide, true), upright, 0.1);
  EXPECT_EQ(flags(), std::vector<int>());

  // The profile reaches behind the foot of the riser.
  type().setNosingLength(0.01);
  EXPECT_NEAR(volumeOfStringers(sidesAndMiddle, true), 0.4 * (bandArea(7) - underFloor), 1e-6);
  EXPECT_EQ(flags(), std::vector{1});
}

TEST_F(OldestStringers, OpenOnesTurnWithWinders) {
  type().setNosingLength(0.1);
  drawChain(StairsCurveData::Boundary, {{0, 1.5, 0}, {3, 1.5, 0}, {3, 4, 0}});
  drawChain(StairsCurveData::Boundary, {{0, -1.5, 0}, {6, -1.5, 0}, {6, 4, 0}});
  for (const double x : {0, 1, 2}) sketch().riser({x, 1.5, 0}, {x, -1.5, 0});
  sketch().riser({2.6, 1.5, 0}, {4, -1.5, 0});
  sketch().riser({3, 1.7, 0}, {6, 0, 0});
  for (const double y : {2.2, 3., 4.}) sketch().riser({6, y, 0}, {3, y, 0});
  finish();
  EXPECT_GT(volumeOfStringers(sidesAndMiddle, true), 3);
  EXPECT_EQ(flags(), std::vector<int>()) << "a plate is missing";
}

TEST_F(OldestStringers, OpenOnesTurnAboutANewel) {
  drawChain(StairsCurveData::Boundary, {{0, 3, 0}, {2, 3, 0}, {2, 4, 0}});
  drawChain(StairsCurveData::Boundary, {{0, 0, 0}, {5, 0, 0}, {5, 4, 0}});
  for (const double x : {0, 1, 2}) sketch().riser({x, 3, 0}, {x, 0, 0});
  sketch().riser({2, 3, 0}, {3.7, 0, 0});
  sketch().riser({2, 3, 0}, {5, 1.3, 0});
  for (const double y : {3., 3.5, 4.}) sketch().riser({2, y, 0}, {5, y, 0});
  finish();
  const double steepPlate = std::hypot(0.5, 0.5) + 0.25;
  for (const int version : {1, 3}) {
    SCOPED_TRACE(version);
    setStoredVersion(version);
    type().setStringerOffset(0);
    type().setNosingLength(0);
    EXPECT_NEAR(volumeOfStringers(leftSide, true), 0.2 * (plateArea(2) - underFloor + steepPlate), 1e-6);
    type().setStringerOffset(0.25);
    type().setNosingLength(0.1);
    EXPECT_GT(volumeOfStringers(leftSide, true), 0.4);
    EXPECT_GT(volumeOfStringers(sidesAndMiddle, true), 2);
    EXPECT_GT(box().getMin().z, -1e-6);
    EXPECT_EQ(flags(), std::vector<int>());
  }
}

TEST_F(OldestStringers, OpenOnesOfAShortSteepFlightEndAtTheFloor) {
  type().setNosingLength(0.1);
  type().setMinTreadDepth(0.3);
  stairs().setParameterValue(ElementId(StairsParameter::actualTreadDepth), DoubleParameterValue(0.3));
  sketch().run(GLine({0, 0, 0}, {0.6, 0, 0}));
  sketch().run(GLine({2.1, 1.5, 0}, {2.1, 3, 0}));
  finish();
  for (const int version : {1, 3}) {
    setStoredVersion(version);
    EXPECT_GT(volumeOfStringers(sidesAndMiddle, true), 1) << version;
    EXPECT_GT(box().getMin().z, -1e-6) << version;
  }
}

TEST_F(OldestStringers, OpenOnesTurnWhereARiserEndsOnABend) {
  drawChain(StairsCurveData::Boundary, {{0, 5, 0}, {2, 3, 0}, {7, 3, 0}});
  drawChain(StairsCurveData::Boundary, {{0, 0, 0}, {7, 0, 0}});
  for (const double x : {0, 1, 2, 3, 4, 5, 6, 7}) sketch().riser({x, std::max(5 - x, 3.), 0}, {x, 0, 0});
  finish();
  const double straight = 0.2 * (plateArea(7) - underFloor);
  EXPECT_GT(volumeOfStringers(leftSide, true), straight);
  EXPECT_GT(volumeOfStringers(onlyMiddle, true), straight);
  EXPECT_NEAR(volumeOfStringers(bothSides, true) - volumeOfStringers(leftSide, true), straight, 1e-6);
  EXPECT_EQ(flags(), std::vector<int>());
}

struct TurnedFlights : OldestStringers {
  explicit TurnedFlights(double angle) {
    Trf turn;
    turn.setToRotation(zAxis, angle);
    for (const auto& [from, to] : {std::pair<XYZ, XYZ>{{0, 0, 0}, {3, 0, 0}}, {{3, 4, 0}, {0, 4, 0}}})
      sketch().run(GLine(turn.transformPoint(from), turn.transformPoint(to)));
    finish();
    setStoredVersion(2);
  }
  void TestBody() override {}
  using OldestStringers::volumeOfStringers;
};

// The well is as wide as a tread is deep: the level part of the heights over it could end at its start.
TEST(OldestStringersOfAU, AreTheSameWhicheverWayItFaces) {
  EXPECT_NEAR(TurnedFlights(0).volumeOfStringers(bothSides, false),
              TurnedFlights(1).volumeOfStringers(bothSides, false), 1e-6);
}

// The landing is 3 by 7.
TEST(OldestStringersOfAU, LieOnAFrameRoundTheLanding) {
  TurnedFlights site(0);
  const auto volume = [&](int position) { return site.volumeOfStringers(position, true); };
  EXPECT_NEAR(volume(leftSide) + volume(rightSide) - volume(bothSides), 0.5 * (3 * 7 - 2.6 * 6.6), 1e-6);
}

TEST_F(OldestStringers, TheFirstTypesLeanTheirRisersByAnAngle) {
  drawStraight();
  finish();
  type().setNosingLength(0.2);
  type().setRiserType(2);
  const double leaning = volumeOfStringers(leftSide, true);
  type().setAttrVersion(0);
  type().setNosingLength(0);
  type().setRiserAngle(std::atan(0.2 / 0.5));
  EXPECT_NEAR(volumeOfStringers(leftSide, true), leaning, 1e-6);
}

TEST_F(OldestStringers, OneThatCannotBeOffsetIsAFailure) {
  drawCurved();
  finish();
  type().setAllStringersPosition(bothSides);
  type().setStringerThickness(4);
  EXPECT_EQ(transaction.commit(), TransactionStatus::RolledBack);
  ASSERT_EQ(document.reportedFailures().size(), 1u);
  EXPECT_TRUE(document.reportedFailures()[0]->getFailureDefinitionId() == AscendraFailures::StairStringerCantOffset);
}

// The line crosses the middle at x = 4.
TEST_F(OldestStringers, PlanBreaksAtTheCutLine) {
  type().setAllStringersPosition(bothSides);
  drawStraight();
  finish();
  const Drawing plan = planCutAt(2.2);
  EXPECT_NEAR(plan.lengthOf({stairsAboveCut}), 6 + 3.5 * 3, 1e-6);
  EXPECT_NEAR(plan.lengthOf({stringersAboveCut}), 4 * 3 + 2 * 0.2, 1e-6);
}

// The line runs from (2.75, 1.5) to (5.25, -1.5): it crosses the risers at 3, 4 and 5.
TEST_F(OldestStringers, PlanBreaksRisersOfSegments) {
  for (const double y : {1.5, -1.5}) sketch().boundary({0, y, 0}, {7, y, 0});
  for (double x = 0; x < 8; ++x) drawChain(StairsCurveData::Riser, {{x, 1.5, 0}, {x - 0.3, 0, 0}, {x, -1.5, 0}});
  finish();
  const double segmentsAbove = 0.25 / 1.55 + 1.25 / 1.55 + (1 + 0.7 / 0.95) + 4;
  EXPECT_NEAR(planCutAt(2.2).lengthOf({stairsAboveCut}), 6 + std::hypot(0.3, 1.5) * segmentsAbove, 1e-6);
}

}  // namespace
