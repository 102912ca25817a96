/*
 * Builds stairs of several shapes and checks the curves derived from them: the outline in plan,
 * the railing paths on both sides, the contour of each tread, and the component that each curve
 * belongs to. The parameterised tests run once for each row of a table that gives the expected
 * numbers of curves. The remaining tests change a stairs by hand, by breaking a join, shifting a
 * run or widening it, and look at what becomes of the outline and the paths. Inside an edit the
 * outline keeps its old state until the stairs is finished.
 */
#include "Tarvek/Vectors.h"
#include "TolvaneDB/MoveElements.h"
#include "layout/StairsContourLoop.h"
#include "stairs/element/StairsBndryAccessor.h"
#include "stairs/reference/ReferenceFixture.h"

namespace {
// Curve after curve without a gap, in plan or in space.
void expectContinuous(const CurveLoop& loop, bool inPlan) {
  // Compares neighbours only, so the gap between the last curve and the first is left to the
  // caller.
  for (int i = 1; i < loop.numCurves(); ++i) {
    const XYZ gap = loop.getCurve(i)->getEnd(0) - loop.getCurve(i - 1)->getEnd(1);
    EXPECT_LT(inPlan ? vecLength2d(gap) : vecLength(gap), 1e-9) << "before curve " << i << " of " << show(loop);
  }
}

struct Case {
  Shape shape;
  Turn turn;
  int numCurves, numRight, numLeft;  // of the outline, and of the paths on both sides
};
// The outline consists of both side paths and one curve across each end, so numCurves is numRight
// + numLeft + 2: the U shape turning left has 5 + 3 + 2 = 10. Turning the other way swaps the two
// sides.
const Case cases[] = {{Shape::OneRun, Turn::Left, 4, 1, 1},  {Shape::Straight, Turn::Left, 8, 3, 3},
                      {Shape::LShape, Turn::Left, 8, 4, 2},  {Shape::LShape, Turn::Right, 8, 2, 4},
                      {Shape::UShape, Turn::Left, 10, 5, 3}, {Shape::UShape, Turn::Right, 10, 3, 5}};

class StairsOutlineTest : public ReferenceTest, public testing::WithParamInterface<Case> {};

TEST_P(StairsOutlineTest, IsCompleteInPlanAndInSpace) {
  const Case& expected = GetParam();
  takeWarnings();
  build(expected.shape, expected.turn);
  std::vector<std::string> warnings = takeWarnings();
  // A build is expected to give this warning; whatever else remains in the list fails the test.
  std::erase(warnings, "ElementTracking is not tracking StairsPath type.");
  EXPECT_EQ(warnings, std::vector<std::string>());

  ASSERT_EQ(stairs().getStairsBndryCurves2d().count(), 1);
  const CurveLoop& outline = *stairs().getStairsBndryCurves2d()[0];
  EXPECT_EQ(outline.numCurves(), expected.numCurves) << show(outline);
  expectContinuous(outline, true);
  // Closes the ring, which expectContinuous does not look at.
  EXPECT_LT(vecLength2d(outline.last()->getEnd(1) - outline.first()->getEnd(0)), 1e-9);
  EXPECT_TRUE(outline.isCCW());
  EXPECT_EQ(show(outline.first()->getEnd(0)), "(0,-1.5,0)") << "starts at the right of the first riser";

  // Up the right side, down the left one.
  const OwnerArr<CurveLoop>& paths = stairs().getStairsRailingPaths();
  ASSERT_EQ(paths.count(), 2);
  const double top = run(runIds.count() - 1).getTopElevation();
  const int numCurves[] = {expected.numRight, expected.numLeft};
  for (std::size_t i = 0; i < 2; ++i) {
    EXPECT_EQ(paths[i]->numCurves(), numCurves[i]) << show(*paths[i]);
    expectContinuous(*paths[i], false);
    const double from = paths[i]->first()->getEnd(0).z, to = paths[i]->last()->getEnd(1).z;
    // For the left path, where i is 1, the end lies at the ground and the start at the top.
    EXPECT_DOUBLE_EQ(i ? to : from, 0) << show(*paths[i]);
    EXPECT_DOUBLE_EQ(i ? from : to, top);
  }
}

TEST_P(StairsOutlineTest, HasAContourForEachTread) {
  build(GetParam().shape, GetParam().turn);
  // With two runs the landing between them adds one contour of its own.
  const int numTreads = run(0).getNumberOfTreads() + (runIds.count() > 1 ? 1 + run(1).getNumberOfTreads() : 0);
  takeWarnings();
  const OwnerArr<StairsContourLoop> treads = stairs().getStairsTreadContourLoops();
  EXPECT_EQ(takeWarnings(), std::vector<std::string>());
  ASSERT_EQ(treads.count(), numTreads);
  // Carried from tread to tread, so the contours must come from the bottom up; equal heights are
  // allowed.
  double height = 0;
  for (const auto& tread : treads) {
    EXPECT_TRUE(tread->isValid());
    EXPECT_TRUE(tread->getTreadFace());
    EXPECT_GE(tread->getTreadHeight(), height);
    height = tread->getTreadHeight();
  }
}

TEST_P(StairsOutlineTest, TellsTheComponentOfEachCurve) {
  build(GetParam().shape, GetParam().turn);
  StairsBndryAccessor accessor(&stairs());
  // The second round uses the same accessor, so host ids that were appended to those of the first
  // call instead of replacing them would break the counts below.
  for (int call = 0; call < 2; ++call) {
    const OwnerArr<CurveLoop> paths = accessor.getNonOverlapingBoundaryForRailingPath();
    ASSERT_EQ(paths.count(), 2);
    ASSERT_EQ(accessor.getCrvHostIdArrArr().count(), 2);
    for (std::size_t i = 0; i < 2; ++i) {
      const Arr<ElementId>& hosts = accessor.getCrvHostIdArrArr()[i];
      ASSERT_EQ(hosts.count(), paths[i]->numCurves());
      // The first path goes up and the second comes down, so the lowest run is at the front of one
      // list and at the back of the other.
      EXPECT_EQ(i ? hosts.back() : hosts.front(), runIds.front());
      EXPECT_EQ(i ? hosts.front() : hosts.back(), runIds.back());
      const auto ofLanding = std::ranges::count(hosts, landingId);
      // Each run has one curve on a side and the landing has the rest: a path of 4 curves over 2
      // runs has 2 of the landing.
      EXPECT_EQ(ofLanding, hosts.count() - runIds.count());
    }
  }
}

// Those of stringers on both sides, from the first riser to the last one and back.
TEST_P(StairsOutlineTest, SupportPathsLeadFromComponentToComponent) {
  build(GetParam().shape, GetParam().turn);
  const int numRuns = runIds.count();
  // Support paths are stored with the left side first, unlike the railing paths.
  const int numCurves[] = {GetParam().numLeft, GetParam().numRight};
  for (std::size_t side : {0, 1})
    for (int end : {1, 0}) {  // upwards, then downwards
      // The value of end is both the direction and the end at which the first curve is left: 1
      // walks up from the lowest run, 0 walks down from the highest.
      const StairsRunAndLanding* component = &run(end ? 0 : numRuns - 1);
      const GCurve* curve = component->getAllSupportPathCurveLoops()[side]->first();
      int count = 1;
      // The limit of 10 ends the walk if joins lead round in a circle. The longest expected path
      // has 5 curves, so such a walk still fails the count below.
      for (int leaving = end; count < 10; ++count) {
        const StairsRunAndLanding* next = nullptr;
        int tag = -1, entered = -1;
        ASSERT_EQ(component->getLogicJoinedSupportCrvInfo(static_cast<int>(curve->getId()), leaving, &next, &tag,
                                                          &entered, nullptr),
                  ErrCode::ok);
        // Success without a next component means that the path ends here.
        if (!next) break;
        const GCurve* following = next->getSupportPathCurveFromTag(tag);
        ASSERT_TRUE(following);
        EXPECT_LT(vecLength2d(following->getEnd(entered) - curve->getEnd(leaving)), 1e-9) << "curve " << count;
        component = next;
        curve = following;
        // A curve entered at its start is left at its end and the reverse, so the walk does not
        // depend on which way the next curve is drawn.
        leaving = 1 - entered;
      }
      EXPECT_EQ(count, numCurves[side]);
      EXPECT_EQ(component, &run(end ? numRuns - 1 : 0));
    }
}

TEST_F(ReferenceTest, ABrokenJoinLeavesNoOutline) {
  build(Shape::Straight);
  change([&] {
    // Takes the lower run out of the landing's map of risers. The accessor must then give nothing
    // at all, neither a partial loop nor host ids without curves.
    landing().getLandingRisersMapFW().erase(runIds[0]);
    StairsBndryAccessor accessor(&stairs());
    EXPECT_TRUE(accessor.getBoundaryCurveLoops(true, nullptr).empty());
    EXPECT_TRUE(accessor.getBoundaryForRailingPath().empty());
    EXPECT_TRUE(accessor.getCrvHostIdArrArr().empty());
  });
  EXPECT_TRUE(StairsBndryAccessor(nullptr).getBoundaryCurveLoops(true, nullptr).empty());
}

// Else it would miss the steps of a long run, and its railing the height of all that lies below them.
TEST_F(ReferenceTest, ARailingPathKeepsToARunAHairBesideTheEdgeOfItsLanding) {
  build(Shape::LShape);
  edit([&] {
    EXPECT_EQ(landing().convertToSketched(document.get()), ErrCode::ok);
    EXPECT_EQ(transformElements(*document, {runIds[1]}, {.origin = {-0.01, 0, 0}}), ErrCode::ok);
  });
  finishStairs();
  const OwnerArr<CurveLoop>& paths = stairs().getStairsRailingPaths();
  // The paths of an L shape have 4 curves and 2; the longer one goes round the outside of the
  // turn.
  const CurveLoop& outer = **std::ranges::max_element(paths, {}, [](const auto& path) { return path->numCurves(); });
  EXPECT_EQ(outer.numCurves(), 4);
  for (const Owner<GCurve>& side : outer.getCurveArray()) {
    // In plan each side has to run along x or y, so the smaller of the two components is zero. A
    // path that bridged the shift of 0.01 with a slanting curve would fail here.
    const XYZ way = side->getEnd(1) - side->getEnd(0);
    EXPECT_LT(std::min(std::abs(way.x), std::abs(way.y)), 1e-9) << show(outer);
  }
}

TEST_F(ReferenceTest, ALandingAloneIsItsOwnOutline) {
  edit([&] {
    const CurveLoop boundary = closedPolyline({{0, 0, 0}, {4, 0, 0}, {4, 2, 0}, {0, 2, 0}});
    landingId = StairsLanding::createSketchedLanding(document.get(), stairsId, &boundary, 2)->getId();
  });
  finishStairs();
  ASSERT_EQ(stairs().getStairsRailingPaths().count(), 1) << "nobody steps onto it";
  // The boundary is drawn at height 0, yet the path lies at the landing's own height of 2 and
  // comes back to its first corner.
  EXPECT_EQ(show(stairs().getStairsRailingPaths()[0]), "(0,0,2)-(4,0,2)-(4,2,2)-(0,2,2)-(0,0,2)");
}

TEST_F(ReferenceTest, StaysAsItWasWhileTheStairsIsEdited) {
  build(Shape::OneRun);
  const std::string before = show(stairs().getStairsBndryCurves2d()[0]);
  edit([&] { run(0).setActualRunWidth(4); });
  EXPECT_EQ(show(stairs().getStairsBndryCurves2d()[0]), before);
  // Finishing brings the outline up to date: a width of 4 about the centre line puts the sides at
  // y -2 and 2.
  finishStairs();
  EXPECT_EQ(show(stairs().getStairsBndryCurves2d()[0]), "(0,-2,0)-(7,-2,0)-(7,2,0)-(0,2,0)-(0,-2,0)");
}

INSTANTIATE_TEST_SUITE_P(Shapes, StairsOutlineTest, testing::ValuesIn(cases));
}  // namespace
