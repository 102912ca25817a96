/*
 * Builds sketched stairs and checks the solids that result: volumes of treads, risers, stringers
 * and cast bodies, their outer box, face tags, flags and warnings. Expected volumes are side areas
 * times widths, with the helpers below giving the areas for the straight flight. A typical test
 * sets the type, draws, calls finish(), then changes a setting and regenerates, so later
 * expectations rest on all settings made before. Tests that need several stairs make an
 * OlderStairsSite for each and compare mirrored, turned or unrolled shapes.
 */
#include "SketchedSolids.h"

#include "Lumora/GRep.h"
#include "TolvaneDB/ADocWarnings.h"
#include "TolvaneDB/Islands.h"
#include "TolvaneDB/MoveElements.h"
#include "TolvaneDB/PatternHelper.h"
#include "fixtures/House.h"
#include "fixtures/RailingFamilies.h"
#include "frame/AscendraFailures.h"

namespace {

// The straight stairs from the side. Its underside is z = x / 2 + underside, and the floor cuts that off.
const double secant = std::sqrt(1.25);
// A depth measured square to the slope becomes an upright one when multiplied by secant. The
// result is about -0.884, so the underside meets the floor at x = 1.77.
const double underside = 0.5 - (0.5 + 0.15 * 0.5 / secant) * secant - 0.25 - 0.5;
// A band 1.25 high, square to the slope, over 7 in plan, less the triangle below the floor. At a
// slope of one half that triangle is twice as long as high, so its area is the square of its
// height.
const double closedArea = 7 * 1.25 * secant - underside * underside;
// The undersides of the treads lie at 0.25, 0.75 and so on to 3.25, which adds up to 12.25 for a
// body that ends at 7.15. A shorter one loses a strip 3.25 high at its upper end. The last term is
// the triangle between floor and underside, again the square of its height.
double areaUnderTreads(double length) { return 12.25 - (7.15 - length) * 3.25 - std::pow(length / 2 + underside, 2); }

TEST_F(SketchedSolids, TreadsAndRisersHaveTheSizesOfTheType) {
  drawStraight();
  finish();
  // Each tread is 1 deep and reaches 0.1 farther. The first riser has only the 0.25 below the
  // first tread; the other seven are 0.5 high.
  EXPECT_NEAR(symbol().getTreadVolume(), 7 * 3 * 1.1 * 0.25, 1e-7);
  EXPECT_NEAR(symbol().getRiserVolume(), (0.25 + 7 * 0.5) * 3 * 0.05, 1e-7);

  type().setRiserTreadConnectionType(1);
  addNosing();
  regenerate();
  EXPECT_NEAR(symbol().getTreadVolume(), 7 * 3 * (1.1 * 0.25 + 0.05 * 0.05), 1e-7);
  // With this connection each of the eight risers fills only the gap between two treads, 0.5 less
  // the tread's 0.25.
  EXPECT_NEAR(symbol().getRiserVolume(), 8 * 0.25 * 3 * 0.05, 1e-7);

  type().setRiserType(0);
  document.get<Level>(upper)->setElevation(3.2);
  regenerate();
  EXPECT_EQ(symbol().getRiserVolume(), 0);
  // Without stringers the box holds the treads alone: eight risers share the height of 3.2, so the
  // seventh tread lies at 7 * 0.4 = 2.8.
  setStringers(0, 0, 0);
  regenerate();
  EXPECT_NEAR(box().getMax().z, 2.8, 1e-7);
}

// They reach 0.1 behind the next riser, also behind one from corner to corner.
TEST(SketchedTreads, FillTheInnerCorner) {
  for (const double side : {1., -1.}) {
    OlderStairsSite site;
    site.type().setNosingLength(0.1);
    const auto draw = [&](int type, XYZ from, XYZ to) {
      from.y *= side;
      to.y *= side;
      site.sketch().draw(type, GLine(from, to));
    };
    for (const double inner : {3., 0.}) {
      draw(StairsCurveData::Boundary, {-1, inner, 0}, {6 - inner, inner, 0});
      draw(StairsCurveData::Boundary, {6 - inner, inner, 0}, {6 - inner, 6, 0});
    }
    for (const double x : {-1, 0, 1, 2}) draw(StairsCurveData::Riser, {x, 3, 0}, {x, 0, 0});
    draw(StairsCurveData::Riser, {3, 3, 0}, {6, 0, 0});
    for (const double y : {4, 5, 6}) draw(StairsCurveData::Riser, {3, y, 0}, {6, y, 0});
    site.finish();
    // The plan covers 7 * 3 + 3 * 3 = 30. Seven treads each reach 0.1 behind the next riser: six
    // of those risers are 3 long, and the one across the corner is 3 * sqrt(2).
    EXPECT_NEAR(site.symbol().getTreadVolume(), (30 + (6 + std::sqrt(2)) * 3 * 0.1) * 0.25, 1e-7) << side;
  }
}

TEST_F(SketchedSolids, SlantedRisersLeanByTheNosing) {
  drawStraight();
  finish();
  const double upright = symbol().getRiserVolume();
  type().setRiserType(StairsAttributes::SlantedRisers);
  regenerate();
  // A riser that leans 0.1 over a height of 0.5 is longer by the factor hypot(1, 0.2), about 1.02,
  // at the same thickness.
  EXPECT_NEAR(symbol().getRiserVolume(), upright * std::hypot(1, 0.1 / 0.5), 1e-6);
  EXPECT_EQ(flags(), std::vector<int>());
}

TEST_F(SketchedSolids, AnOldTypeLeavesNoMeasuresOfTheNewOne) {
  setStoredVersion(3);
  drawStraight();
  finish();
  // Makes sure that there are measures to lose; otherwise the zeros after the change of type would
  // prove nothing.
  ASSERT_GT(symbol().getStringerVolume(), 0);
  auto* old = document.get<StairsAttributes>(document.addSymbol(type().createIdenticalSymbol()));
  old->setAttrVersion(1);
  stairs().changeTypeId(old->getId());
  regenerate();
  EXPECT_EQ(symbol().getStringerVolume() + symbol().getTreadVolume(), 0);
  EXPECT_FALSE(symbol().getClosedStringerGeom());
}

TEST_F(SketchedSolids, TreadsAtTheEndsHaveNoRiser) {
  type().setHasFirstRiser(false);
  type().setHasLastRiser(false);
  sketch().run(GLine({0, 0, 0}, {9, 0, 0}));
  finish();
  // Nine treads, of which the last has no riser to reach behind and stays 1 deep. Eight risers
  // remain, at x = 1 to 8, and share the storey's height of 4.
  EXPECT_NEAR(symbol().getTreadVolume(), (8 * 1.1 + 1) * 3 * 0.25, 1e-7);
  EXPECT_NEAR(symbol().getRiserVolume(), 8 * 0.5 * 3 * 0.05, 1e-7);
}

TEST_F(SketchedSolids, EachKindOfStringerHasItsVolume) {
  drawStraight();
  finish();
  const double closed = 0.2 * closedArea, open = 0.2 * areaUnderTreads(7);
  // Sides take 1 for closed, 2 for open and 0 for none, and those in the middle are of the open
  // kind. So 1, 2, 2 gives one closed stringer and three open ones.
  for (const auto& [left, right, middle, volume] : {std::tuple(1, 1, 0, 2 * closed),
                                                    {2, 2, 0, 2 * open},
                                                    {1, 2, 2, closed + 3 * open},
                                                    {0, 0, 1, open},
                                                    {0, 0, 0, 0.}}) {
    setStringers(left, right, middle);
    regenerate();
    EXPECT_NEAR(symbol().getStringerVolume(), volume, 1e-6) << left << right << middle;
    // A closed stringer stands outside the boundary and adds its 0.2 to the half width of 1.5. An
    // open one stays below the treads.
    EXPECT_NEAR(box().getMax().y, left == 1 ? 1.7 : 1.5, 1e-6);
    EXPECT_EQ(symbol().getMiddleStringerGRepLoops().count(), 2 * middle);
    EXPECT_EQ(flags(), std::vector<int>());
  }
}

TEST_F(SketchedSolids, StringersAreCutAtTopAndBottom) {
  // At this height the stringers would pass both limits: their ends would reach above the upper
  // level at 4 and deeper than 0.3 below the floor.
  type().setStringerHeight(2);
  type().setTrimAtTop(1);
  type().setBottomCutPlaneOffset(-0.3);
  drawStraight();
  finish();
  EXPECT_NEAR(box().getMin().z, -0.3, 1e-6);
  EXPECT_NEAR(box().getMax().z, 4, 1e-6);
}

TEST_F(SketchedSolids, MonolithicBodyTakesThePlaceOfStringers) {
  const ElementId concrete = addMaterialNamed(document, "concrete"), oak = addMaterialNamed(document, "oak");
  type().setMonolithicStairs(true);
  type().setBodyMaterialId(concrete);
  type().setTreadMaterialId(oak);
  type().setRiserMaterialId(oak);
  drawStraight();
  finish();
  // The cast body goes on to 7.15, behind the last riser, where an open stringer ends at 7.
  EXPECT_NEAR(stairs().getMaterialVolume_(concrete), 3 * areaUnderTreads(7.15), 1e-6);
  EXPECT_NEAR(stairs().getMaterialVolume_(oak), 5.775 + 0.5625, 1e-6);
  EXPECT_EQ(symbol().getStringerVolume(), 0);
  // The check for an empty list comes first, because the loop would pass without looking at a
  // single tag.
  ASSERT_FALSE(symbol().getFaceTagsOfInterestToRebar()->empty());
  for (int tag : *symbol().getFaceTagsOfInterestToRebar())
    EXPECT_EQ(symbol().getPatternHelper()->getFaceMaterial(tag).id, concrete);
}

TEST_F(SketchedSolids, LandingGetsACarriageOrASlab) {
  setStringers(2, 2, 0);
  drawLShape();
  finish();
  // Six treads of the flights are 1.1 deep; the landing is 3 by 3 and reaches 0.1 farther over its
  // width of 3, which makes 9.3.
  EXPECT_NEAR(symbol().getTreadVolume(), (6 * 3 * 1.1 + 9.3) * 0.25, 1e-7);
  EXPECT_TRUE(symbol().shouldSweepLanding(3) && !symbol().shouldSweepLanding(2));
  EXPECT_EQ(flags(), std::vector<int>());

  // Looks for a level face at this height that extends past x = 5.9. The lower flight ends at x =
  // 3, so its faces cannot match.
  const auto hasUndersideAt = [&](double z) {
    return std::ranges::any_of(symbol().getGeometry()->getFaces(), [&](const Face* face) {
      const Outline box = face->computeBBox();
      return std::abs(box.getMin().z - z) < 1e-6 && std::abs(box.getMax().z - z) < 1e-6 && box.getMax().x > 5.9;
    });
  };
  EXPECT_TRUE(hasUndersideAt(2 - 0.25 - 0.75));
  type().setMonolithicStairs(true);
  type().setLandingCarriage(0.6);
  regenerate();
  EXPECT_TRUE(hasUndersideAt(2 - 0.25 - 0.6));
  EXPECT_EQ(flags(), std::vector<int>());
}

// As much as the straight stairs that its middle line unrolls to.
TEST_F(SketchedSolids, CurvedBodyWindsEitherWay) {
  type().setMonolithicStairs(true);
  // A radius of 5 over 1.4 radians gives a middle line of 7, the length of the straight stairs.
  // The second axis points to -y, so this one winds clockwise.
  sketch().run(GArc({}, 5, {1, 0, 0}, {0, -1, 0}, 0, 1.4));
  finish();
  EXPECT_NEAR(symbol().getTreadVolume(), 5.775, 1e-3);
  EXPECT_NEAR(symbol().getMonolithicVolume(), 3 * areaUnderTreads(7.15), 0.01);
}

TEST(SketchedBodies, WindsOverALandingAsTheUnrolledOneGoesStraight) {
  const auto volumeOf = [](const GCurve& lower, const GCurve& upper) {
    OlderStairsSite site;
    site.document.get<Level>(site.upper)->setElevation(6);
    site.type().setMonolithicStairs(true);
    for (const GCurve* run : {&lower, &upper}) site.sketch().run(*run);
    site.finish();
    return site.symbol().getMonolithicVolume();
  };
  const auto arc = [](double from, double to) { return GArc({}, 5, {1, 0, 0}, {0, 1, 0}, from, to); };
  // The straight pair has the same lengths as the arcs: flights of 5 * 1 = 5 and a landing of 5 *
  // 0.8 = 4 between them. That makes twelve risers, 0.5 each at a height of 6.
  const double straight = volumeOf(GLine({0, 0, 0}, {5, 0, 0}), GLine({9, 0, 0}, {14, 0, 0}));
  EXPECT_GT(straight, 30);
  EXPECT_NEAR(volumeOf(arc(0, 1), arc(1.8, 2.8)), straight, 0.02);
}

TEST_F(SketchedSolids, AStringerIsRaisedAlongOneBoundary) {
  // The boundaries are drawn one by one because the override below is given for the id of a single
  // curve. Only the left side has a stringer, so the top of the box is the top of that one.
  const ElementId left = sketch().boundary({0, 3, 0}, {7, 3, 0});
  sketch().boundary({0, 0, 0}, {7, 0, 0});
  for (int x = 0; x <= 7; ++x) sketch().riser({x * 1., 3, 0}, {x * 1., 0, 0});
  setStringers(1, 0, 0);
  finish();
  const double top = box().getMax().z;
  stairs().setStringerCurveOverride(left, 0, 0.4);
  regenerate();
  EXPECT_NEAR(box().getMax().z, top + 0.4, 1e-7);
}

// The moved solids are kept ones, those of the loaded document are made anew.
TEST_F(SketchedSolids, AMovedOneIsStoredAsItIsBuiltLater) {
  drawCurved();
  finish();
  Trf trf;
  trf.setToRotationAtPoint({1, 2, 0}, zAxis, 0.7);
  ASSERT_EQ(transformElements(document, {stairsId}, trf), ErrCode::ok);
  ASSERT_EQ(transaction.commit(), TransactionStatus::Committed);
  const auto loaded = ADocument::fromBytes(document.toBytes());
  // The bytes are taken before buildAll(), while the loaded document still has what was stored.
  // Taken afterwards, they would only compare the new solids with themselves.
  const auto stored = loaded->toBytes();
  loaded->islands().buildAll();
  EXPECT_EQ(loaded->toBytes(), stored);
}

TEST_F(SketchedSolids, FacesKeepTheirIdsAndOutlastSavingAndUndo) {
  const auto ids = [](const Element& of) {
    std::vector<int> tags;
    for (const Face* face : of.getGeometry()->getFaces()) tags.push_back(face->getTag());
    return tags;
  };
  setStringers(1, 2, 0);
  drawLShape();
  finish();
  transaction.commit();
  const std::vector<int> before = ids(symbol());
  const int numNodes = symbol().getGRep()->numSubNodes();
  const std::string stored = storedForm(document);
  const auto loaded = ADocument::fromBytes(document.toBytes());
  EXPECT_EQ(ids(*loaded->getElement(symbol().getId())), before);
  {
    // This transaction is not committed, so leaving the block undoes the thinner treads. The
    // checks after it compare the document with the form stored before.
    Transaction edit(&document, "thinner");
    type().setTreadThickness(0.2);
    regenerate();
    EXPECT_NEAR(symbol().getTreadVolume(), (6 * 3 * 1.1 + 9.3) * 0.2, 1e-7);
    EXPECT_EQ(ids(symbol()), before);
    EXPECT_EQ(symbol().getGRep()->numSubNodes(), numNodes);
  }
  EXPECT_EQ(storedForm(document), stored);
  EXPECT_EQ(ids(symbol()), before);

  Transaction edit(&document, "a material changes");
  type().setTreadMaterialId(addMaterialNamed(document, "oak"));
  regenerate();
  // Touching the material makes the stairs regenerate once more without any change in shape. The
  // number of nodes must not grow with repeated generation.
  document.getElement(type().getTreadMaterialId())->markAtomTouched(AtomKind::element);
  regenerate();
  EXPECT_EQ(symbol().getGRep()->numSubNodes(), numNodes);
}

TEST_F(SketchedSolids, WarnsWhileARuleIsBroken) {
  const auto warnings = [&] {
    std::set<int> types;
    // A document without any kept warnings may have no such element at all, which counts as an
    // empty set.
    if (const ADocWarnings* kept = ADocWarnings::get(&document))
      for (const auto& warning : kept->getKept().getAll()) types.insert(warning->getWarningType());
    return types;
  };
  drawStraight();
  finish();
  EXPECT_EQ(warnings(), std::set<int>());
  stairs().setParameterValue(ElementId(-1007250), DoubleParameterValue(0.9));
  regenerate();
  EXPECT_EQ(warnings(), std::set{34});
  EXPECT_TRUE(symbol().stairsBadRiserTread());
  stairs().setParameterValue(ElementId(-1007250), DoubleParameterValue(1));
  regenerate();
  EXPECT_EQ(warnings(), std::set<int>());
  EXPECT_FALSE(symbol().stairsBadRiserTread() || symbol().stairsIncomplete());
  // Two risers and a tread together.
  type().setCalcRuleRiserMultiplier(2);
  type().setCalcRuleTreadMultiplier(1);
  type().setCalcRuleMinResult(2.1);
  type().setCalcRuleMaxResult(2.3);
  type().setUseStairsCalculator(true);
  regenerate();
  // Two risers of 0.5 and a tread of 1 give 2, below the least result of 2.1. With 1.15 the sum is
  // 2.15 and lies within the limits.
  EXPECT_EQ(warnings(), std::set{35});
  stairs().setParameterValue(ElementId(-1007250), DoubleParameterValue(1.15));
  regenerate();
  EXPECT_EQ(warnings(), std::set<int>());
}

TEST_F(SketchedSolids, NamesWhatKeepsItFromStanding) {
  const auto generate = [&](ElementIdSet& failing) {
    FailureDefinitionId failure;
    document.get<StairsSym_Legacy>(symbol().getId())->generateStairsSym(&failure, &failing, nullptr);
    return failure;
  };
  sketch().boundary({0, 3, 0}, {7, 3, 0});
  sketch().boundary({0, 0, 0}, {7, 0, 0});
  // The twin is longer and runs the opposite way, yet it lies on the same line, and both have to
  // be named. The two stay in the sketch, so the checks below also show that a wrong level is
  // reported ahead of them.
  const ElementId one = sketch().riser({2, 3, 0}, {2, 0, 0}), twin = sketch().riser({2, -1, 0}, {2, 3, 0});
  ElementIdSet failing;
  EXPECT_TRUE(generate(failing) == AscendraFailures::RisersAtSameLocation);
  EXPECT_EQ(failing, (ElementIdSet{one, twin}));
  document.get<Level>(upper)->setElevation(0);
  EXPECT_TRUE(generate(failing) == AscendraFailures::InvalidStartLevel);
  document.get<Level>(upper)->setElevation(-1);
  EXPECT_TRUE(generate(failing) == AscendraFailures::StairsStartHigherThanEnd);
}

TEST_F(SketchedSolids, OnlyAMonolithicStairsDoesWithoutTreads) {
  drawStraight();
  finish();
  type().setTreadThickness(0);
  EXPECT_NE(transaction.commit(), TransactionStatus::Committed);
}

TEST_F(SketchedSolids, OldestStairsHasSheetsForRisers) {
  setStoredVersion(3);
  type().setAttrVersion(1);
  type().setAllStringersPosition(0);
  addNosing();
  drawStraight();
  finish();
  ASSERT_TRUE(symbol().shouldUse51code());
  double volume = 0;
  symbol().getGeometry()->computeVolume(volume);
  // Sheets have no thickness, so the volume is that of the treads alone. These are 1.05 deep here
  // instead of 1.1, with the nose of 0.05 by 0.05 added.
  EXPECT_NEAR(volume, 7 * 3 * (1.05 * 0.25 + 0.05 * 0.05), 1e-7);
  EXPECT_EQ(std::ranges::count(symbol().getGeometry()->getFaces(), false, &Face::isOfSolid), 8 + 7);
  // Index 2 is the third tread, whose top lies at 3 * 0.5.
  EXPECT_NEAR(symbol().getGeometry()->findFace(symbol().getPlanFaceTag(2))->computeBBox().getMin().z, 1.5, 1e-7);
}

// Over the level piece at the inner corner, which is shorter or longer than a stringer is thick.
TEST(SketchedStringers, AreTheSameToEitherHand) {
  for (const double beyondCorner : {0.8, 1.2, 1.3}) {
    double volumes[2] = {};
    for (const int side : {0, 1}) {
      OlderStairsSite site;
      site.type().setStringerThickness(0.2);
      for (const auto set : {&StairsAttributes::setLeftSideStringerType, &StairsAttributes::setRightSideStringerType})
        (site.type().*set)(StairsAttributes::ClosedStringer);
      // The inner corner is at 1.5 to the side, and the upper flight starts beyondCorner past it.
      // A side of 0 turns right and 1 turns left.
      const double toSide = side ? 1 : -1, start = 1.5 + beyondCorner;
      site.sketch().run(GLine({0, 0, 0}, {3, 0, 0}));
      site.sketch().run(GLine({4.5, toSide * start, 0}, {4.5, toSide * (start + 3), 0}));
      site.finish();
      site.symbol().getGeometry()->computeVolume(volumes[side]);
    }
    EXPECT_NEAR(volumes[0], volumes[1], 1e-6) << beyondCorner;
  }
}

// One of the flights keeps off the inner corner, by less or more than a carriage is thick.
TEST(SketchedStringers, ACarriageGoesRoundALandingToEitherHand) {
  for (const double gap : {0.02, 0.1, 0.3, 0.5}) {
    const auto volumeOf = [&](double hand, bool isUpper) {
      OlderStairsSite site;
      site.type().setStringerThickness(0.2);
      site.type().setLandingCarriage(0.75);
      site.type().setNumMidStringers(1);
      // The gap either moves the upper flight sideways, so that the lower one ends short of the
      // corner, or makes the upper flight start later. Mirrored pairs must agree closely; the two
      // ways of leaving the gap differ slightly, hence the wider tolerance of 0.02.
      const double x = 4.5 + (isUpper ? 0 : gap), y = 1.5 + (isUpper ? gap : 0);
      site.sketch().run(GLine({0, 0, 0}, {3, 0, 0}));
      site.sketch().run(GLine({x, hand * y, 0}, {x, hand * (y + 3), 0}));
      site.finish();
      return site.symbol().getStringerVolume();
    };
    for (const bool isUpper : {false, true}) EXPECT_NEAR(volumeOf(1, isUpper), volumeOf(-1, isUpper), 1e-6) << gap;
    EXPECT_NEAR(volumeOf(1, false), volumeOf(1, true), 0.02) << gap;
  }
}

// The inner one follows each flight, though both lie on its line.
TEST(SketchedStringers, ClimbAllFlightsThatTouch) {
  for (const double turn : {0., 0.74, 1.48, 2.22})
    for (const double hand : {1., -1.}) {
      OlderStairsSite site;
      const auto run = [&](const XYZ& from, const XYZ& to) {
        const auto place = [&](const XYZ& p) {
          // The point is mirrored by hand first and turned afterwards, so the upper flight lies to
          // the left for 1 and to the right for -1 at any turn.
          return XYZ{std::cos(turn) * p.x - std::sin(turn) * p.y * hand,
                     std::sin(turn) * p.x + std::cos(turn) * p.y * hand, 0};
        };
        site.sketch().run(GLine(place(from), place(to)));
      };
      const bool innerIsLeft = hand > 0;
      site.type().setLeftSideStringerType(innerIsLeft);
      site.type().setRightSideStringerType(!innerIsLeft);
      run({0, 0, 0}, {4, 0, 0});
      run({4, 3, 0}, {2, 3, 0});
      site.finish();
      const Outline box = *site.symbol().getClosedStringerGeom()->computeBBox();
      // The inner boundaries of both flights lie at y = 1.5. A stringer that followed only the
      // lower flight would end at about 2.5, so a top above 4 shows that it climbs the upper one
      // too.
      EXPECT_GT(box.getMax().z, 4) << turn << " " << hand;
    }
}

}  // namespace
