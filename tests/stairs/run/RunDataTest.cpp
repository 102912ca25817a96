#include "Lumora/Pick.h"
#include "Orbisk/Face.h"
#include "Orbisk/Plane.h"
#include "Orbisk/SolidBuilders.h"
#include "Tarvek/ADDTable.h"
#include "fixtures/House.h"
#include "fixtures/Loops.h"
#include "stairs/component/StairsRunAndLandingUtils.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/run/BoundaryRisers.h"
#include "stairs/run/RunFixture.h"
#include "stairs/run/StairsRunCellBase.h"

using Justifications = StairsRunLocationPathJustification;
namespace Utils = StairsRunAndLandingUtils;

namespace {
// A run whose risers come from elsewhere, as from a sketch.
class DrawnRunCell : public StairsRunCellBase {
  RUNTIME_CLASS(DrawnRunCell, StairsRunCellBase)
 public:
  InternalRunType::Enum getRunType() const override { return InternalRunType::Sketched; }
  Err generateLayoutOrGetParents(Arr<Atom>*) override { return ErrCode::ok; }
};
RUNTIME_CLASS_IMPL(DrawnRunCell, 1)
}  // namespace

TEST_F(RunTest, ElevationsLieOnRiserLines) {
  StairsRun& run = straightRun(7);
  Transaction transaction(&document, "edit");
  const std::tuple<double, double, int> cases[] = {{1.3, 1.5, 3}, {-1.3, -1.5, -3}, {0.25, 0.5, 1}, {-0.25, -0.5, -1}};
  for (const auto& [wanted, elevation, index] : cases) {
    run.setBottomElevation(wanted);
    EXPECT_EQ(run.getBottomElevation(), elevation);
    EXPECT_EQ(run.getBaseRiserIndex(), index);
  }
  run.setActualRunWidth(0);
  EXPECT_EQ(run.getActualRunWidth(), 3);
}

TEST_F(RunTest, ADrawnRunIsAsHighAsItsRisers) {
  StairsRun& run = straightRun(7);
  edit([&] {
    EXPECT_TRUE(run.removeRunCell());
    EXPECT_EQ(run.getRunType(), InternalRunType::Invalid);
    run.addCell(makeOwner<DrawnRunCell>());
  });
  EXPECT_TRUE(run.isSketchedRun());
  EXPECT_FALSE(run.isCommonRun());
  EXPECT_EQ(run.getTopElevation(), 4);
  edit([&] { run.setBeginWithRiser(false); });
  EXPECT_EQ(run.getTopElevation(), 3.5);
  EXPECT_EQ(run.getTopRiserIndex(), 7);
  edit([&] { run.setEndWithRiser(false); });
  EXPECT_EQ(run.getTopElevation(), 3);
  EXPECT_EQ(run.getTopRiserIndex(), 6);
  edit([&] { run.setBeginWithRiser(true); });
  EXPECT_EQ(run.getTopRiserIndex(), 7);
}

TEST_F(RunTest, ALandingMovesByARiserWithAllFlightsThatLeadToIt) {
  StairsRun &left = addRun({0, 0, 0}, {5, 0, 0}), &right = addRun({13, 0, 0}, {8, 0, 0});
  StairsRun& upper = addRun({6.5, 1.5, 3}, {6.5, 6.5, 3});
  const CurveLoop outline = closedPolyline({{5, -1.5, 3}, {8, -1.5, 3}, {8, 1.5, 3}, {5, 1.5, 3}});
  const StairsLanding* landing = nullptr;
  edit([&] { landing = StairsLanding::createSketchedLanding(&document, stairs->getId(), &outline, 3); });
  ASSERT_EQ(landing->getLogicJoinInfo().getAllJoins().count(), 3);
  const auto describe = [&] {
    std::ostringstream text;
    for (const StairsRun* run : {&left, &right, &upper})
      text << run->getBottomElevation() << "-" << run->getTopElevation() << "/" << run->getActualNumberOfTreads()
           << " ";
    text << landing->getMinHeight();
    return text.str();
  };
  EXPECT_EQ(describe(), "0-3/5 0-3/5 3-6/5 3");
  edit([&] { left.setEndWithRiser(false); });
  EXPECT_EQ(describe(), "0-2.5/5 0-2.5/4 2.5-5.5/5 2.5");
  edit([&] { left.setEndWithRiser(true); });
  EXPECT_EQ(describe(), "0-3/5 0-3/5 3-6/5 3");
}

TEST_F(RunTest, WaysThatComeTogetherStayAsHighWhenOneOfThemLosesARiser) {
  StairsRun *lower[2], *upper[2];
  for (const int way : {0, 1}) {
    const double y = 5 * way;
    lower[way] = &addRun({0, y, 0}, {5, y, 0});
    upper[way] = &addRun({8, y, 3}, {13, y, 3});
    edit([&] { StairsLanding::createAutomaticLanding(&document, lower[way]->getId(), upper[way]->getId()); });
  }
  const CurveLoop outline = closedPolyline({{13, -1.5, 0}, {16, -1.5, 0}, {16, 6.5, 0}, {13, 6.5, 0}});
  edit([&] { StairsLanding::createSketchedLanding(&document, stairs->getId(), &outline, 6); });
  const std::string before = ::describe(*stairs);
  edit([&] { lower[0]->setEndWithRiser(false); });
  EXPECT_EQ(upper[0]->getTopElevation(), 5.5);
  EXPECT_EQ(upper[1]->getTopElevation(), 5.5);
  EXPECT_EQ(lower[1]->getTopElevation(), 2.5);
  EXPECT_EQ(findFaults(document), "");
  edit([&] { lower[0]->setEndWithRiser(true); });
  EXPECT_EQ(::describe(*stairs), before);
}

TEST_F(RunTest, TheCutPlaneIsMeasuredFromTheBottomOfTheStairs) {
  StairsRun& run = straightRun(7);
  edit([&] { document.get<Level>(stairs->getBaseLevelId())->setElevation(-20); });
  edit([&] { run.setExtendBelowBase(1); });
  EXPECT_EQ(run.getBottomCutPlaneOffset(), 1);
  EXPECT_TRUE(run.validCutPlaneForTopElev(1.5));
  EXPECT_FALSE(run.validCutPlaneForTopElev(0.5));
  EXPECT_TRUE(run.validateCutPlanePos());
  EXPECT_FALSE(run.validCutPlaneForExtendBelowBase(run.getRelativeTopElevation()));
}

TEST_F(RunTest, TellsTheHeightOfARiser) {
  const StairsRun& run = straightRun(4, {0, 0, 2});
  using StairsRunAndLandingUtils::getHeightAtRiser;
  EXPECT_EQ(getHeightAtRiser(&run, 0), 2.5);  // the top of its first riser
  EXPECT_EQ(getHeightAtRiser(&run, 4), 4.5);
  EXPECT_EQ(getHeightAtRiser(stairs, 0), -1);
}

TEST_F(RunTest, SurvivesStoring) {
  StairsRun& run = straightRun(7, {0, 0, 1}, Justifications::Left);
  const ElementId id = run.getId();
  const double y = baseLineOf(run).getEnd(0).y;
  const auto loaded = ADocument::fromBytes(document.toBytes());
  const auto* copy = loaded->get<StairsRun>(id);
  ASSERT_TRUE(copy);
  EXPECT_EQ(placeOf(*copy), "1..5 over 0..7");
  EXPECT_EQ(baseLineOf(*copy).getEnd(0).y, y);
  EXPECT_EQ(copy->getCompatibleCrvInfo().numRisers(), 8);
  EXPECT_EQ(copy->getLocationLineJustification(), Justifications::Left);
}

TEST_F(RunTest, ABaseLineBetweenTwoTreadCountsIsRefused) {
  StairsRun& run = straightRun(4);
  Transaction transaction(&document, "edit");
  StairsCommonRunCell& cell = *run.getCommonRunCellFW();
  const auto layOut = [&](double length) {
    const GLine line(XYZ(), XYZ(length, 0, 0));
    cell.setBasePath(&line);
    return cell.generateLayoutOrGetParents(nullptr);
  };
  EXPECT_EQ(layOut(3.4), ErrCode::ok);
  EXPECT_EQ(run.getCompatibleCrvInfo().numRisers(), 4);
  EXPECT_EQ(layOut(2.6), ErrCode::badArgument);
  EXPECT_EQ(run.getCompatibleCrvInfo().numRisers(), 4);
}

// -- Reference geometry

TEST_F(RunTest, TakesOverReferenceGeometry) {
  StairsRun& run = straightRun(4);
  Transaction transaction(&document, "edit");
  const auto line = [](const XYZ& start) { return new CurveLoop(polyline({start, start + XYZ(4, 0, 0)})); };
  EXPECT_THROW(StairsRun().getStairsPath2D(), InvalidOperationException) << "never regenerated";
  run.acquireRunPath2D(line({0, 0, 3}));
  EXPECT_EQ(show(run.getStairsPath2D()), "(0,0,0)-(4,0,0)");
  run.acquireLeftBoundary2D(line({0, 1.5, 0}));
  EXPECT_EQ(run.getCommonRun2DBoundaryCurveRefs(true).count(), 1);
  run.acquireLeftBoundary2D(new CurveLoop(polyline({{0, 0, 0}, {2, 0, 0}, {4, 0, 0}})));
  EXPECT_TRUE(run.getCommonRun2DBoundaryCurveRefs(true).empty());

  auto* face = new Face();
  run.acquireTopRefFace(face);
  EXPECT_EQ(run.getTopRefFace(), face);
  EXPECT_THROW(run.acquireTopRefFace(face), DualOwnership);
  run.removeAllRefFaces();
  EXPECT_EQ(run.getTopRefFace(), nullptr);
  try {
    run.acquireCenterRefFace(nullptr);
    ADD_FAILURE();
  } catch (const ArgumentNullException& fault) {
    EXPECT_EQ(fault.getArgument(), "CenterRefFace");
  }
}

TEST_F(RunTest, IsOutlinedByItsBoundariesAndOuterRisers) {
  const StairsRun& run = straightRun(4, {0, 0, 2});
  EXPECT_EQ(show(run.getFootprintBoundary()), "(4,1.5,0)-(0,1.5,0)-(0,-1.5,0)-(4,-1.5,0)-(4,1.5,0)");
  EXPECT_EQ(show(run.getStairsPath()), "(0,0,2)-(4,0,2)");
}

// -- Supports

TEST_F(RunTest, SupportPathsRunThroughTheRisers) {
  StairsRun& run = straightRun(4);
  const StairsRunCellBase& cell = *run.getStairsRunCell();
  Owner<CurveLoop> left, right;
  ASSERT_EQ(cell.generateRunSupportPathCurveLoops(left, right), ErrCode::ok);
  EXPECT_EQ(show(left), "(0,1.5,0.5)-(4,1.5,2.5)");
  EXPECT_EQ(show(right), "(0,-1.5,0.5)-(4,-1.5,2.5)");
  Owner<CurveLoop> none;
  EXPECT_EQ(cell.generateRunSupportPathCurveLoopOneSide(2, none), ErrCode::badArgument);

  Transaction transaction(&document, "edit");
  run.deleteAllSupportPathCurveLoops();
  run.acquireOneSupportPathCurveLoop(left.relinquish());
  run.acquireOneSupportPathCurveLoop(right.relinquish());
  LocalGeomGenerator generator;
  Owner<CurveLoop> middle;
  ASSERT_EQ(cell.generateMiddleSupportPathLoop(generator, 2, 0, middle), ErrCode::ok);
  EXPECT_EQ(show(middle), "(0,-0.5,0.5)-(4,-0.5,2.5)") << "the first one lies next to the right side";
  CurveHist history;
  EXPECT_EQ(generator.getCurveHistForId(static_cast<int>(middle->first()->getId()), history), ErrCode::ok);
  EXPECT_EQ(history, (CurveHist{162, 2, 0}));
}

TEST_F(RunTest, TagsOnOtherLevelsComeBack) {
  const StairsRun& run = straightRun(4);
  const ElementId level = stairs->getBaseLevelId();
  const int tag = run.computeNumberSystemReferenceLineTagOnLevel(17, level);
  EXPECT_NE(tag, 17);
  EXPECT_EQ(run.computeOriginalNumberSystemReferenceLineTag(tag, level), 17);
}

// -- Moves

TEST_F(RunTest, AMirroredRunStaysOnItsLocationLine) {
  StairsRun& run = straightRun(4, {}, Justifications::Left);
  edit([&] {
    Trf trf;
    trf.setToMirror(XYZ(0, 5, 0), XYZ(0, 1, 0));
    EXPECT_EQ(run.transform_(&trf, {}, nullptr), ErrCode::ok);
  });
  EXPECT_EQ(run.getLocationLineJustification(), Justifications::Right);
  EXPECT_EQ(show(baseLineOf(run).getEnd(0)), "(0,11.5,0)");
  EXPECT_TRUE(run.getIsMirrored());
}

TEST_F(RunTest, ATiltedRunIsRefused) {
  StairsRun& run = straightRun(4);
  Transaction transaction(&document, "edit");
  Trf trf;
  trf.setToRotation(XYZ(1, 0, 0), 0.1);
  EXPECT_EQ(run.transform_(&trf, {}, nullptr), ErrCode::failed);
  EXPECT_EQ(placeOf(run), "0..2.5 over 0..4");
  EXPECT_EQ(transaction.commit(), TransactionStatus::RolledBack);
}

TEST_F(RunTest, ClimbsTheOtherWay) {
  StairsRun& run = straightRun(4);
  edit([&] { run.flipAbout(5); });
  EXPECT_EQ(placeOf(run), "7.5..10 over 4..0");
}

TEST_F(RunTest, PlacesPatternsByUnitAxes) {
  XYZ origin, side, direction;
  ASSERT_EQ(StairsRunAndLandingUtils::getPatternPlacement(&straightRun(5), origin, side, direction), 0);
  EXPECT_EQ(show(origin) + show(side) + show(direction), "(0,1.5,0)(0,1,0)(1,0,0)");
}

TEST_F(RunTest, TheLineOfItsWidthNeedsPlacesForItsTags) {
  const StairsRunCellBase& cell = *straightRun(3).getStairsRunCell();
  int tag = 0, ends[2];
  EXPECT_THROW(cell.getDataForRunWidthDimCreation(nullptr, ends, nullptr), ArgumentNullException);
  EXPECT_THROW(cell.getDataForRunWidthDimCreation(&tag, nullptr, nullptr), ArgumentNullException);
  EXPECT_EQ(cell.getDataForRunWidthDimCreation(&tag, ends, nullptr), 0);
}

TEST_F(RunTest, KeepsTheJustifiedSideWhenItGetsWider) {
  const std::pair<Justifications::Enum, double> cases[] = {
      {Justifications::Left, 0.5}, {Justifications::Center, 0}, {Justifications::Right, -0.5}};
  for (const auto& [justification, shift] : cases) {
    StairsRun& run = straightRun(4, {}, justification);
    const double y = baseLineOf(run).getEnd(0).y;
    edit([&] { EXPECT_EQ(Utils::changeRunWidth(&run, 4), ErrCode::ok); });
    EXPECT_EQ(run.getActualRunWidth(), 4);
    EXPECT_NEAR(baseLineOf(run).getEnd(0).y, y - shift, 1e-9);
  }
}
