#include "Corvast/MaterialElem.h"
#include "Drumvel/CleanPairGStep.h"
#include "Drumvel/Floor.h"
#include "Lumora/Annotations.h"
#include "Lumora/CurveTools.h"
#include "Lumora/GVisitor.h"
#include "Orbisk/Plane.h"
#include "Orbisk/Relations.h"
#include "Plans.h"
#include "Velkin/Sketch.h"
#include "fixtures/ShapedRuns.h"
#include "stairs/annotation/CutMarkRunBoundaryIntersectionInfo.h"
#include "stairs/drawing/StairsCutMarkInfoCache.h"
#include "stairs/drawing/StairsGRepGenerator.h"
#include "stairs/drawing/StairsGRepUtils.h"
#include "stairs/drawing/geometry/RunGeomInfo.h"
#include "stairs/drawing/geometry/SupportGeomInfo.h"
#include "stairs/multistory/MultistoryStairs.h"
#include "stairs/multistory/MultistoryStairsDataCell.h"
#include "stairs/multistory/MultistoryStairsMembership.h"
#include "stairs/run/StairsRunType.h"
#include "stairs/support/StairsSupport.h"
#include "stairs/support/StairsSupportType.h"

namespace {

bool isOfPair(ElementId category, const CategoryPair& pair) { return category == pair.below || category == pair.above; }

// Lines that are drawn twice or run across the cut mark. Risers may lie under nosings.
std::string findFlaws(const Drawing& drawing) {
  std::vector<Drawing::Line> flat;
  for (const Drawing::Line& line : drawing.lines)
    if (Owner<GCurve> curve = projectCurveOnToPlane(*line.curve, Plane()))
      flat.push_back({line.category, std::move(curve)});
  const auto isInside = [](const GCurve& curve, const XYZ& point) {
    return vecDist(point, curve.getEnd(0)) > 0.01 && vecDist(point, curve.getEnd(1)) > 0.01;
  };
  std::string flaws;
  for (const Drawing::Line& a : flat)
    for (const Drawing::Line& b : flat) {
      const bool isMark = isOfPair(a.category, Category::cutMarks);
      if (&a == &b || isOfPair(b.category, Category::cutMarks)) continue;
      const std::string which =
          std::to_string(b.category.asInteger64()) + " " + show(b.curve->getEnd(0)) + show(b.curve->getEnd(1));
      if (isMark) {
        for (const XYZ& point : intersectCurves(*a.curve, *b.curve).points)
          if (isInside(*a.curve, point) && isInside(*b.curve, point)) flaws += "across the mark: " + which + "\n";
      } else if (&a < &b && isOfPair(a.category, Category::riserLines) == isOfPair(b.category, Category::riserLines) &&
                 curvesOverlap(*a.curve, *b.curve, 0.001)) {
        flaws += "twice: " + which + "\n";
      }
    }
  return flaws;
}

// With a single cut line every line is drawn, below or above, and the walking surface grows with the cut.
void expectSoundPlans(StairsElement& stairs, double step, bool overlapsItself = false, double longestMark = 9.5) {
  DBViewPlan& plan = addPlan(*stairs.getDocument(), stairs.getBaseLevelId());
  setCutHeight(plan, 20);
  const Drawing whole(plan);
  EXPECT_EQ(overlapsItself ? "" : findFlaws(whole), "");
  double areaBefore = 0;
  const double top = StairsGeomAccessor(stairs).getComponentsHeight();
  // In a narrow well the lowest marks have no room to turn, and lie on the first nosing.
  for (double cut = overlapsItself ? 1.2 : 0.2; cut < top; cut += step) {
    SCOPED_TRACE("cut at " + std::to_string(cut));
    setCutHeight(plan, cut);
    takeWarnings();
    const Drawing drawing(plan);
    EXPECT_EQ(takeWarnings(), std::vector<std::string>());
    EXPECT_EQ(overlapsItself ? "" : findFlaws(drawing), "");
    for (const CategoryPair& kind :
         {Category::nosingLines, Category::riserLines, Category::outlines, Category::supports})
      EXPECT_NEAR(drawing.lengthOf({kind.below, kind.above}), whole.lengthOf({kind.below}), 1e-3)
          << kind.below.asInteger64();
    const double area = drawing.areaOf(Category::treadsAndRisers),
                 share = area / whole.areaOf(Category::treadsAndRisers);
    EXPECT_GE(area, areaBefore - 1e-3);
    EXPECT_NEAR(share, cut / top, 0.3);
    EXPECT_NEAR(drawing.areaOf(Category::supports.below), share * whole.areaOf(Category::supports.below),
                0.2 * whole.areaOf(Category::supports.below));
    EXPECT_GT(drawing.lengthOf({Category::cutMarks.below}), 3);
    EXPECT_LT(drawing.lengthOf({Category::cutMarks.below}), longestMark);
    areaBefore = area;
  }
}

template <class Node>
std::vector<const Node*> nodesOf(const GNode& graphics) {
  std::vector<const Node*> nodes;
  visitPlacedNodes(graphics, [&](const GNode& node, const Trf&) {
    if (const auto* wanted = as<Node>(&node)) nodes.push_back(wanted);
    return true;
  });
  return nodes;
}

void expectAsKept(const Drawing& drawing, const std::string& name) {
  EXPECT_EQ(findDifference(drawing.describe(), "tests/stairs/drawing/expected/" + name + ".txt"), "");
}

void setEndRisers(House& house, bool begins, bool ends) {
  StairsEditScope scope(&house.document, "again");
  scope.start(house.stairsId);
  house.edit([&] {
    for (const ElementId id : house.runs) {
      house.document.get<StairsRun>(id)->setBeginWithRiser(begins);
      house.document.get<StairsRun>(id)->setEndWithRiser(ends);
    }
  });
  ASSERT_EQ(scope.commit(), ErrCode::ok);
  ASSERT_EQ(house.run(0).getBeginWithRiser(), begins);
  ASSERT_EQ(house.run(0).getEndWithRiser(), ends);
}

struct ShapedPlan : ShapedRunsTest {
  Drawing finishedPlanAt(double cutHeight) {
    DBViewPlan& plan = addPlan(document, stairs->getBaseLevelId());
    setCutHeight(plan, cutHeight);
    return Drawing(plan);
  }
  void expectSound(double step, bool overlapsItself = false, double longestMark = 9.5) {
    ASSERT_EQ(scope->commit(), ErrCode::ok);
    expectSoundPlans(*stairs, step, overlapsItself, longestMark);
  }
};

}  // namespace

TEST(Plan, OfStraightFlightsIsSoundAtEveryCut) {
  for (const FlightPlan& flights : {straightFlight, quarterTurn, halfTurn})
    for (const bool isCast : {false, true}) {
      SCOPED_TRACE(flights.name + std::string(isCast ? ", cast" : ""));
      expectSoundPlans(DrawnHouse(flights, isCast).stairs(), 1.65);
    }
}

// The mark finds no room on the tread, and turns onto its nosing.
TEST(Plan, OfOneTreadHasItsMark) {
  DrawnHouse house({"OneTread", {}, 0, 1});
  ASSERT_EQ(house.run(0).getActualNumberOfRisers(), 2);
  for (const double cut : {0.2, 0.5, 0.8}) {
    SCOPED_TRACE(cut);
    const Drawing drawing = house.planAt(cut);
    EXPECT_EQ(findFlaws(drawing), "");
    EXPECT_GT(drawing.lengthOf({Category::cutMarks.below}), house.run(0).getActualRunWidth());
  }
}

TEST(Plan, OfRunsThatBeginOrEndWithATread) {
  for (const auto& [begins, ends] : {std::pair{true, false}, {false, true}, {false, false}})
    for (const bool isCast : {false, true}) {
      SCOPED_TRACE(testing::Message() << "begins with riser " << begins << ", ends with riser " << ends);
      DrawnHouse house(quarterTurn, isCast);
      setEndRisers(house, begins, ends);
      expectSoundPlans(house.stairs(), 1.3);
    }
}

TEST(Plan, FillsTheTreadsUpToTheMark) {
  for (const auto& [begins, ends] : {std::pair{true, true}, {true, false}, {false, true}, {false, false}}) {
    DrawnHouse house(straightFlight);
    setEndRisers(house, begins, ends);
    const double width = house.run(0).getActualRunWidth();
    for (const double cut : {0.9, 1.9, 2.75, 3.4}) {
      const double filled = house.planAt(cut).areaOf(Category::treadsAndRisers);
      const CurveLoop& mark = *house.stairs()
                                   .getOrCreateCachedCutMarkInfo(house.plan)
                                   ->getCutMarkInfos()
                                   .begin()
                                   ->second.getPrimaryCutLine();
      EXPECT_NEAR(filled, width * StairsGRepUtils::getMidPosition(mark).getPoint().x, 1e-6)
          << "begins with riser " << begins << ", ends with riser " << ends << ", cut at " << cut;
    }
  }
}

TEST_F(ShapedPlan, OfASketchUnderEditCountsItsRisers) {
  StairsRun& run = addSketched(RunSketch::flared(8));
  const DBViewPlan& plan = addPlan(document, stairs->getBaseLevelId());
  Transaction transaction(&document, "sketch");
  document.get<Sketch>(run.getSketchId())->setIsEdited(true);
  EXPECT_EQ(Drawing(plan).texts, std::vector<std::string>{"9 risers drawn, 11 to go"});
}

TEST_F(ShapedPlan, OfASpiral) {
  addSpiral(3.5, 4);
  expectSound(2.2);
  edit([&] { cutMarkTypeOf(*stairs).setCutMarkSymbol(CutMarkSymbol::Curve); });
  expectAsKept(finishedPlanAt(3), "spiral");
}

TEST_F(ShapedPlan, OfASpiralOfMoreThanOneTurn) {
  const StairsRun& run = addSpiral(2.5, -7.5);
  EXPECT_EQ(run.getTreadTopFaces().count() + 1, run.getOrderedNosingCurvesRef().count());
  expectSound(2.7, true);
  EXPECT_LT(finishedPlanAt(1.2).lengthOf({Category::cutMarks.below}), 6) << "it ends at the well";
}

TEST_F(ShapedPlan, OfAWinder) {
  addWinder(20, 3, true);
  expectSound(1.6);
  expectAsKept(finishedPlanAt(5), "winder");
}

// At the second inner corner a step ends at the end of a stringer, and would cover a lower line.
TEST_F(ShapedPlan, ShowsTheEndOfAStringerBesideAHigherStep) {
  addWinder(20, 3, true);
  edit([&] {
    for (StairsSupportType* each : document.all<StairsSupportType>()) each->setTotalDepth(0.5);
  });
  ASSERT_EQ(scope->commit(), ErrCode::ok);
  const XYZ corner(-2.4, 6.6846, 5.5);
  double highest = 0;
  for (const Drawing::Line& line : finishedPlanAt(20).lines)
    if (const XYZ middle = line.curve->evaluate(0.5, true);
        line.category == Category::supports.below && vecLength2d(middle - corner) < 1e-3)
      highest = std::max(highest, middle.z);
  EXPECT_GT(highest, corner.z);
}

TEST_F(ShapedPlan, OfAWinderWithOneCorner) {
  addWinder(14, 2, false);
  expectSound(1.55);
}

TEST_F(ShapedPlan, WhoseMarkEndsAHairBesideACornerHasTheEndsOfBothSupports) {
  addWinder(14, 2, true);
  ASSERT_EQ(scope->commit(), ErrCode::ok);
  edit([&] { cutMarkTypeOf(*stairs).setRotationAngle(0.666); });
  EXPECT_NEAR(finishedPlanAt(4.5).lengthOf({Category::supports.below, Category::supports.above}),
              finishedPlanAt(20).lengthOf({Category::supports.below}), 1e-3);
}

const std::set<ElementId> bothOfSupports{Category::supports.below, Category::supports.above};

std::set<ElementId> findCategoriesAlongX(const Drawing& drawing, double y) {
  std::set<ElementId> categories;
  for (const Drawing::Line& line : drawing.lines)
    if (std::ranges::all_of(line.curve->getEnds(), [&](const XYZ& end) { return std::abs(end.y - y) < 1e-6; }))
      categories.insert(line.category);
  return categories;
}

TEST_F(ShapedPlan, WhoseMarkCrossesAStringerThatIsWiderThanTheNextOneOfItsSide) {
  const StairsRun& run = addWinder(14, 2, false);
  auto& last = *document.get<StairsSupport>(run.getLeftSupports().back());
  constexpr double wide = 0.4;
  edit([&] {
    const ElementId type = document.addSymbol(last.getStairsSupportType()->createIdenticalSymbol());
    document.get<StairsSupportType>(type)->setWidth(wide);
    last.setIsTypeOverridden(true);
    last.changeTypeId(type);
  });
  ASSERT_EQ(scope->commit(), ErrCode::ok);
  EXPECT_EQ(findCategoriesAlongX(finishedPlanAt(5), last.getSupportPathCurve()->getEnd(1).y + wide), bothOfSupports);
}

TEST_F(ShapedPlan, WhoseMarkCrossesAStringerThatStandsOffItsRun) {
  const StairsRun& run = addRun({}, {8, 0, 0});
  auto& left = *document.get<StairsSupport>(run.getLeftSupports()[0]);
  ASSERT_EQ(scope->commit(), ErrCode::ok);
  for (const double offset : {0.2, 0.01, -0.05}) {
    edit([&] { left.setIsTypeOverridden(true), left.setHorizontalOffset(offset); });
    const double inner = run.getActualRunWidth() / 2 + offset, width = left.getStairsSupportType()->getWidth();
    const Drawing drawing = finishedPlanAt(2.5);
    for (const double edge : {inner, inner + width})
      EXPECT_EQ(findCategoriesAlongX(drawing, edge), bothOfSupports) << offset << " " << edge - inner;
  }
}

// In a well of their width the upper flight's stringer begins over that of the landing.
TEST_F(ShapedPlan, DrawsStringersThatLieOverEachOtherOnce) {
  const StairsRun& lower = addRun({}, {8, 0, 0});
  const StairsRun& upper = addRun({9.5, 3.2, lower.getTopElevation()}, {0.5, 3.2, lower.getTopElevation()});
  edit([&] { StairsLanding::createAutomaticLanding(&document, lower.getId(), upper.getId()); });
  ASSERT_EQ(scope->commit(), ErrCode::ok);
  const Drawing drawing = finishedPlanAt(20);
  for (const XYZ& place : {XYZ(9.2, 1.5, 0), XYZ(9.2, 1.7, 0), XYZ(9.5, 1.6, 0)})
    EXPECT_EQ(std::ranges::count_if(
                  drawing.lines,
                  [&](const Drawing::Line& line) {
                    return line.category == Category::supports.below &&
                           line.curve->closestPoint(atHeight(place, line.curve->getEnd(0).z), false).distance < 1e-6;
                  }),
              1)
        << show(place);
}

// A steep mark ends in the corner beside the landing, and crosses the mitre of its stringer in the well.
TEST_F(ShapedPlan, HasALandingOverheadWithAllOfItsSupports) {
  const StairsRun& lower = addRun({}, {9, 0, 0});
  const StairsRun& upper = addRun({9, -4, lower.getTopElevation()}, {0, -4, lower.getTopElevation()});
  edit([&] { StairsLanding::createAutomaticLanding(&document, lower.getId(), upper.getId()); });
  ASSERT_EQ(scope->commit(), ErrCode::ok);
  edit([&] { cutMarkTypeOf(*stairs).setRotationAngle(pi / 4); });
  for (const Drawing::Line& line : finishedPlanAt(4.7).lines)
    if (line.category == Category::supports.below) EXPECT_LT(line.curve->evaluate(0.5, true).x, 8.9);
}

// Where nothing else is shown, it stands in for the treads.
struct OutlineFill : ShapedPlan, testing::WithParamInterface<std::function<void(OutlineFill&)>> {
  using ShapedPlan::addSpiral, ShapedPlan::addWinder;
};
TEST_P(OutlineFill, EndsAtTheMark) {
  dropSupports();
  GetParam()(*this);
  edit([&] { cutMarkTypeOf(*stairs).setRotationAngle(pi / 6); });
  ASSERT_EQ(scope->commit(), ErrCode::ok);
  DBViewPlan &all = addPlan(document, stairs->getBaseLevelId()), &outline = addPlan(document, stairs->getBaseLevelId());
  hideCategories(outline, {Category::treadsAndRisers, Category::supports.below, Category::riserLines.below,
                           Category::nosingLines.below});
  for (double cut = 1.2; cut < 10; cut += 0.7) {
    setCutHeight(all, cut);
    setCutHeight(outline, cut);
    EXPECT_NEAR(Drawing(outline).areaOf(Category::outlines.below), Drawing(all).areaOf(Category::treadsAndRisers), 0.01)
        << "cut at " << cut;
  }
}
INSTANTIATE_TEST_SUITE_P(, OutlineFill,
                         testing::Values([](OutlineFill& plan) { plan.addWinder(20, 3, true); },
                                         [](OutlineFill& plan) { plan.addWinder(20, 2, false); },
                                         [](OutlineFill& plan) { plan.addSpiral(4, 4.75); },
                                         [](OutlineFill& plan) { plan.addSpiral(3.5, -5.5); },
                                         [](OutlineFill& plan) { plan.addSpiral(4, 8); }));

TEST_F(ShapedPlan, OfASketchedRun) {
  addSketched(RunSketch::flared(8));
  expectSound(1);
}

RunSketch drawHalfRound() {
  RunSketch sketch{.path = polyline({{0, 8, 0}, {0, 4, 0}})};
  for (const double side : {-1, 1})
    sketch.boundaries.append(makeOwner<GLine>(XYZ(8 * side, 0, 0), XYZ(4 * side, 0, 0)));
  for (const double radius : {8, 7, 6, 5, 4}) sketch.risers.append(levelArc({}, radius, 0, pi));
  return sketch;
}

// There a straight line between the ends of a nosing lies beside all treads.
TEST_F(ShapedPlan, OfStepsAboutAPlatformIsCutAlongANosing) {
  for (const RunSketch& sketch : {RunSketch::aboutPlatform(6, 10, 6, 0.7), RunSketch::aboutPlatform(3, 10, 8, {}),
                                  RunSketch::aboutPlatform(5, 9, 0, {}), drawHalfRound()}) {
    const StairsRun& run = addSketched(sketch);
    expectSound(0.9, false, 40);
    scope->start(stairs->getId());
    edit([&] { document.deleteElementAndChildren(run.getId()); });
  }
}

TEST(Plan, LeavesOutWhatLiesBetweenTwoCutLines) {
  DrawnHouse house(quarterTurn);
  house.edit([&] { cutMarkTypeOf(house.stairs()).setCutLineType(CutLineType::DoubleLine); });
  const Drawing drawing = house.planAt(5);
  EXPECT_EQ(findFlaws(drawing), "");
  EXPECT_NEAR(drawing.lengthOf({Category::cutMarks.above}), drawing.lengthOf({Category::cutMarks.below}), 1e-9);
  const double gap = cutMarkTypeOf(house.stairs()).getDistanceBetweenTwoLines() / house.plan.getViewScale_();
  EXPECT_NEAR(drawing.lengthOf({Category::supports.below, Category::supports.above}),
              house.planAt(8).lengthOf({Category::supports.below}) - 4 * gap, 1e-6);
  expectAsKept(drawing, "quarter-turn");
}

// The left side of the run has a support for each of its lines.
TEST_F(ShapedPlan, WithTwoCutLinesDividesOnlyTheSupportsThatTheyCross) {
  using Zone = CutMarkZone;
  RunSketch sketch;
  sketch.boundaries = polyline({{0, 1.5, 0}, {2, 1.5, 0}, {3.6, 1.5, 0}, {4.2, 1.6, 0}, {6, 1.5, 0}, {8, 1.5, 0}});
  sketch.boundaries.append(makeOwner<GLine>(XYZ(0, -1.5, 0), XYZ(8, -1.5, 0)));
  for (int x = 0; x <= 8; ++x) sketch.risers.append(makeOwner<GLine>(XYZ(x, -1.5, 0), XYZ(x, 1.6, 0)));
  sketch.path = polyline({{0, 0, 0}, {8, 0, 0}});
  const StairsRun& run = addSketched(sketch);
  ASSERT_EQ(scope->commit(), ErrCode::ok);
  DBViewPlan& plan = addPlan(document, stairs->getBaseLevelId());
  setCutHeight(plan, 2.8);
  edit([&] {
    cutMarkTypeOf(*stairs).setCutLineType(CutLineType::DoubleLine);
    cutMarkTypeOf(*stairs).setDistanceBetweenTwoLines(1.2 * plan.getViewScale_());
  });
  const auto generator = StairsGRepGenerator::createForStairs(*stairs, plan);
  const CutMarkRunBoundaryIntersectionInfo& atMark = *generator->findCutMarkIntersectionInfo(run.getId());
  std::vector<Zone> zones;
  const RunGeomInfo view(run);
  for (const SupportGeomInfo* support : view.getSupportGeomInfos(0))
    zones.push_back(atMark.classifySupport(*support).value());
  EXPECT_EQ(zones,
            (std::vector{Zone::BeforeCut, Zone::CrossesCut, Zone::BetweenCuts, Zone::CrossesCut, Zone::AfterCut}));

  const CurveLoop& mark = *generator->findCutMark(run.getId())->getCutLine(CutLine::Primary);
  const double width = 0.2, bothSides = 2 * StairsGRepUtils::getMidPosition(mark).getPoint().x;
  EXPECT_NEAR(Drawing(plan).areaOf(Category::supports.below), width * bothSides, 1e-6);
}

TEST(Plan, WithAMarkAlongANosingDrawsThatLineOnce) {
  DrawnHouse house(straightFlight);
  house.edit([&] {
    cutMarkTypeOf(house.stairs()).setRotationAngle(0);
    cutMarkTypeOf(house.stairs()).setCutMarkSymbol(CutMarkSymbol::None);
  });
  const double width = house.run(0).getActualRunWidth(), riser = house.stairs().getActualRiserHeight();
  const Drawing drawing = house.planAt(3.5 * riser);
  EXPECT_NEAR(drawing.lengthOf({Category::nosingLines.below}), width, 1e-9);
  EXPECT_NEAR(drawing.areaOf(Category::treadsAndRisers), 2 * width * house.stairs().getActualTreadDepth(), 0.1 * width);
}

TEST(Plan, WithAMarkOnTheFirstNosingFillsNothing) {
  DrawnHouse house(straightFlight);
  house.edit([&] {
    cutMarkTypeOf(house.stairs()).setRotationAngle(0);
    cutMarkTypeOf(house.stairs()).setCutMarkSymbol(CutMarkSymbol::None);
  });
  const double riser = house.stairs().getActualRiserHeight(), depth = house.stairs().getActualTreadDepth();
  const auto areaAt = [&](int treads, ElementId category) {
    return house.planAt((treads + 1.5) * riser).areaOf(category);
  };
  const double width = house.run(0).getActualRunWidth(), ofSupports = areaAt(1, Category::supports.below);
  EXPECT_GT(ofSupports, 0);
  EXPECT_EQ(areaAt(0, Category::supports.below), 0);
  EXPECT_NEAR(areaAt(2, Category::supports.below), 2 * ofSupports, 1e-6);

  hideCategories(house.plan, {Category::treadsAndRisers, Category::supports.below, Category::supports.above,
                              Category::riserLines.below, Category::nosingLines.below});
  EXPECT_EQ(areaAt(0, Category::outlines.below), 0);
  EXPECT_NEAR(areaAt(1, Category::outlines.below), width * depth + ofSupports, 1e-6);
}

TEST(Plan, ShowsAStairsBelowTheCutWholeAndOneAboveItNot) {
  DrawnHouse house(halfTurn);
  const Drawing whole = house.planAt(7.1);
  for (const Drawing::Line& line : whole.lines)
    EXPECT_TRUE(line.category == Category::nosingLines.below || line.category == Category::riserLines.below ||
                line.category == Category::outlines.below || line.category == Category::supports.below);
  EXPECT_NEAR(Drawing(addPlan(house.document, house.upper)).areaOf(Category::treadsAndRisers),
              whole.areaOf(Category::treadsAndRisers), 1e-9);
  EXPECT_TRUE(house.planAt(-0.5).lines.empty());

  const Drawing ceiling(addPlan(house.document, house.ground, DBViewKind::CeilingPlan));
  EXPECT_NEAR(ceiling.lengthOf({Category::outlines.above, Category::supports.above}),
              whole.lengthOf({Category::outlines.below, Category::supports.below}), 1e-6);
  EXPECT_EQ(ceiling.lengthOf({Category::outlines.below, Category::supports.below, Category::nosingLines.above}), 0);
}

TEST(Plan, OutlinesTheSupportsWhereTheyAreHidden) {
  DrawnHouse house(quarterTurn);
  const Drawing all = house.planAt(8);
  hideCategories(house.plan, {Category::supports.below, Category::supports.above, Category::nosingLines.above});
  const Drawing drawing = house.planAt(2);
  EXPECT_EQ(findFlaws(drawing), "");
  EXPECT_EQ(drawing.lengthOf({Category::supports.below, Category::supports.above, Category::nosingLines.above}), 0);
  EXPECT_GT(drawing.lengthOf({Category::nosingLines.below}), 0);

  hideCategories(house.plan, {Category::treadsAndRisers, Category::riserLines.below, Category::nosingLines.below});
  const double covered = all.areaOf(Category::treadsAndRisers) + all.areaOf(Category::supports.below);
  EXPECT_NEAR(house.planAt(8).areaOf(Category::outlines.below), covered, 0.03 * covered);
  EXPECT_NEAR(house.planAt(2).areaOf(Category::outlines.below), covered / 6, 0.1 * covered);
}

TEST(Plan, OfARepeatedStairsLooksDownOnTheStoreyBeneath) {
  DrawnHouse house(quarterTurn);
  const Drawing first = house.planAt(2), whole = house.planAt(8);
  house.edit([&] {
    house.stairs().setMultistoryUpToLevelId(house.document.addElement(makeOwner<Level>(&house.document, 21.)));
  });
  const Drawing second = house.planAt(9);
  EXPECT_EQ(findFlaws(second), "");
  EXPECT_EQ(second.lengthOf({Category::nosingLines.above, Category::supports.above}), 0);
  EXPECT_NEAR(second.lengthOf({Category::supports.below}), whole.lengthOf({Category::supports.below}), 1e-6);
  double upper = 0, lower = 0;
  for (const Drawing::Area& area : second.areas)
    if (area.category == Category::treadsAndRisers)
      (area.face->computeBBox().getMin().z > 7.1 ? upper : lower) += areaOf(*area.face);
  EXPECT_NEAR(upper, first.areaOf(Category::treadsAndRisers), 1e-6);
  EXPECT_NEAR(upper + lower, whole.areaOf(Category::treadsAndRisers), 1e-6);
}

TEST(Plan, OfAMemberOnSeveralLevelsShowsTheInstanceThatIsCut) {
  DrawnHouse house(straightFlight);
  const double whole = house.planAt(6).areaOf(Category::treadsAndRisers),
               part = house.planAt(2).areaOf(Category::treadsAndRisers);
  house.edit([&] {
    house.stairs().addCell(makeOwner<MultistoryStairsDataCell>());
    house.stairs().addCell(makeOwner<MultistoryStairsMembership>(house.stairs().getTypeId()));
    house.stairs().addInstance(house.upper);
    house.stairs().addInstance(house.document.addElement(makeOwner<Level>(&house.document, 20.)));
  });
  const struct {
    double cut;
    CutCondition condition;
    int instance;
    double area;
  } cases[] = {{2, CutCondition::Cut, 0, part},
               {5, CutCondition::WhollyBelow, 0, whole},  // on the foot of the next instance
               {7, CutCondition::CutAboveInstance, 1, whole},
               {12, CutCondition::WhollyBelow, 1, whole},
               {20, CutCondition::WhollyBelow, 1, whole},
               {22, CutCondition::Cut, 2, part}};
  for (const auto& c : cases) {
    EXPECT_NEAR(house.planAt(c.cut).areaOf(Category::treadsAndRisers), c.area, 1e-6) << c.cut;
    const auto generator = StairsGRepGenerator::createForStairs(house.stairs(), house.plan);
    EXPECT_EQ(generator->getCutCondition(), c.condition) << c.cut;
    EXPECT_EQ(generator->getCutInstanceIndex(), c.instance) << c.cut;
    bool continuesBelow = true;
    EXPECT_EQ(house.stairs().isCuttedAtCurtainHeight(c.cut, &continuesBelow), c.condition != CutCondition::WhollyBelow);
    EXPECT_EQ(continuesBelow, c.condition == CutCondition::CutAboveInstance);
  }
}

// Sums of metric heights meet but for rounding.
TEST(Plan, CutOnAFloorOfSeveralStoreysHasNoMark) {
  for (const double metres : {2.7, 2.8, 2.9, 3., 3.1, 3.2, 3.3}) {
    const double height = metres / metresPerFoot;
    DrawnHouse house({.height = height});
    const auto addLevel = [&](int storey) {
      return house.document.addElement(makeOwner<Level>(&house.document, storey * height));
    };
    house.edit([&] { MultistoryStairs::create(&house.stairs())->connectLevels({addLevel(2), addLevel(3)}); });
    for (const int storey : {1, 2, 3}) {
      const Drawing drawing = house.planAt(storey * height);
      EXPECT_EQ(drawing.lengthOf({Category::cutMarks.below}), 0) << metres << " m, on floor " << storey;
      EXPECT_EQ(drawing.lengthOf({Category::nosingLines.above}), 0) << metres << " m, on floor " << storey;
    }
  }
}

TEST(Plan, ChangesNothingAndKeepsItsCutLinesForRailings) {
  DrawnHouse house(quarterTurn);
  house.edit([&] { cutMarkTypeOf(house.stairs()).setExtensionDistanceToBoundary(house.plan.getViewScale_()); });
  const std::string stored = storedForm(house.document);
  const Drawing drawing(house.plan);
  EXPECT_EQ(storedForm(house.document), stored);

  const auto cutRun = [&](int run) {
    return house.stairs().getOrCreateCachedCutMarkInfo(house.plan)->findCutMarkInfo(house.runs[run]);
  };
  const auto lengthOf = [](const CurveLoop* loop) {
    double length = 0;
    for (const auto& curve : loop->getCurveArray()) length += curve->approxLength();
    return length;
  };
  takeWarnings();
  ASSERT_TRUE(cutRun(1) && !cutRun(0));
  EXPECT_TRUE(takeWarnings().empty()) << "it is there";
  EXPECT_NEAR(lengthOf(cutRun(1)->getExtendedPrimaryCutLine()), drawing.lengthOf({Category::cutMarks.below}), 1e-9);
  EXPECT_NEAR(lengthOf(cutRun(1)->getPrimaryCutLine()), drawing.lengthOf({Category::cutMarks.below}) - 2, 1e-9);

  setCutHeight(house.plan, 2);
  EXPECT_TRUE(cutRun(0) && !cutRun(1)) << "the view has changed";
  house.edit([&] {
    house.stairs().setBaseLevelOffset(-3);
    house.stairs().setTopLevelOffset(-3);
  });
  EXPECT_TRUE(cutRun(1) && !cutRun(0)) << "the stairs has changed";

  house.edit([&] { cutMarkTypeOf(house.stairs()).setRotationAngle(-0.9); });
  const std::string kept = show(cutRun(1)->getPrimaryCutLine());
  const Drawing again(house.plan);
  EXPECT_EQ(kept, show(cutRun(1)->getPrimaryCutLine())) << "the mark has changed";
}

TEST(Plan, CutsThePathOfARunShortOfTheMark) {
  DrawnHouse house(straightFlight);
  const auto generator = StairsGRepGenerator::createForStairs(house.stairs(), house.plan);
  const RunGeomInfo& run = *generator->getStairsGeomAccessor().getRunGeomInfos()[0];
  const auto parts = cutStairsPathAtCutMark(*generator->findCutMark(house.runs[0]), run.getRunPath(), 0.25);
  ASSERT_TRUE(parts && parts->before && parts->after);
  EXPECT_NEAR(parts->after->first->first()->getEnd(0).x - parts->before->first->last()->getEnd(1).x, 0.5, 1e-9);
}

TEST(Plan, InTheEditModeShowsTheComponentsWithTheirRiserNumbers) {
  House house(quarterTurn);
  const DBViewPlan& plan = addPlanWithoutPaths(house.document, house.ground);
  EXPECT_EQ(Drawing(plan).texts, (std::vector<std::string>{"1", "6", "7", "12"}));
  EXPECT_EQ(Drawing(plan).lengthOf({Category::cutMarks.below}), 0);
  house.edit([&] { house.run(1).setRelativeTopElevation(house.run(1).getRelativeTopElevation() + 2 * 7. / 12); });
  EXPECT_EQ(Drawing(plan).texts.back(), "12 + 2");
  house.scope->commit();
  EXPECT_TRUE(Drawing(plan).texts.empty());

  const DebugModes::DebugModeScope suppressed("Stairs_SuppressDocumentation");
  EXPECT_EQ(Drawing(plan).lengthOf({Category::cutMarks.below}), 0);
}

TEST(Plan, HasAFlipArrowBeyondTheTop) {
  DrawnHouse house(quarterTurn);
  bool shown = true;
  const Owner<GRep> graphics = house.stairs().generateGRep(house.plan, &shown);
  const auto placers = nodesOf<GScreenPlacer>(*graphics);
  ASSERT_EQ(placers.size(), 1u);
  const GCurve& path = *house.run(1).getRunPath2D()->last();
  EXPECT_EQ(show(placers[0]->position), show(atHeight(path.getEnd(1), 7)));
  EXPECT_EQ(show(nodesOf<GFlipControl>(*placers[0]).at(0)->direction), "(0,1,0)");
  EXPECT_NE(placers[0]->getVisibleType(), VisibleType::Shown);
}

TEST(Plan, HoldsTheLinesForNumbersOnEachLevelUpToTheCut) {
  DrawnHouse house(straightFlight);
  const StairsRun& run = house.run(0);
  const int tag = run.getNumberSystemReferenceCurveTag(StairsNumberSystemReferenceOption::LeftQuarter);
  const auto bottomsOfLine = [&](const Element& drawn, int wanted) {
    bool shown = true;
    std::vector<double> bottoms;
    const Owner<GRep> graphics = drawn.generateGRep(house.plan, &shown);
    for (const GGroup* group : nodesOf<GGroup>(*graphics))
      if (group->getTag() == StairsGRepUtils::tagOfPieces(wanted))
        bottoms.push_back(std::floor(nodesOf<GCurve>(*group).at(0)->getEnd(0).z));
    return bottoms;
  };
  EXPECT_EQ(bottomsOfLine(run, tag), std::vector{0.});

  house.edit([&] {
    house.stairs().addCell(makeOwner<MultistoryStairsDataCell>());
    house.stairs().addCell(makeOwner<MultistoryStairsMembership>(house.stairs().getTypeId()));
    house.stairs().addInstance(house.upper);
  });
  const int upstairs = run.computeNumberSystemReferenceLineTagOnLevel(tag, house.upper);
  EXPECT_TRUE(bottomsOfLine(house.stairs(), upstairs).empty());
  setCutHeight(house.plan, 7);
  EXPECT_EQ(bottomsOfLine(house.stairs(), upstairs), std::vector{5.});
}

TEST(Plan, ShowsNoEndLineWhereTheStairsIsCastWithAFloor) {
  DrawnHouse house(straightFlight, true);
  const auto outlines = [&] { return house.planAt(6).lengthOf({Category::outlines.below}); };
  const double whole = outlines(), end = house.run(0).getOrderedNosingCurvesRef().back()->first()->getEnd(0).x;
  OwnerArr<CurveLoop> outline;
  outline.append(owned(closedPolyline({{end, -9, 0}, {end + 9, -9, 0}, {end + 9, 9, 0}, {end, 9, 0}})));
  ElementId floor;
  house.edit([&] { floor = Floor::create<Floor>(&house.document, house.upper, outline, 1)->getId(); });
  EXPECT_NEAR(outlines(), whole, 1e-9);
  house.edit([&] { CleanPairGStep::addCleanPairStep(&house.stairs(), floor); });
  EXPECT_NEAR(outlines(), whole - house.run(0).getActualRunWidth(), 1e-9);
  house.edit([&] {
    house.document.get<StairsRunType>(house.run(0).getTypeId())
        ->setRunMaterialId(house.document.addElement(makeOwner<MaterialElem>(&house.document)));
  });
  EXPECT_NEAR(outlines(), whole, 1e-9) << "of another material";
}

TEST(CoverFaces, AreThoseOfTheCastBodies) {
  EXPECT_TRUE(DrawnHouse(quarterTurn).stairs().getTagsForCoverFaces().empty());
  DrawnHouse house(quarterTurn, true);
  const crs::Set<int> tags = house.stairs().getTagsForCoverFaces();
  for (const Geometry* body : {house.run(1).getGeometry(), house.landing(0).getGeometry()})
    for (const Face* face : body->getFaces()) EXPECT_TRUE(tags.contains(face->getTag()));
}
