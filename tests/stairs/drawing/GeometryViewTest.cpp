#include "Orbisk/Geometry.h"
#include "Plans.h"
#include "TolvaneDB/LeaderHelper.h"
#include "curves/CurveLoopUtils.h"
#include "stairs/drawing/StairsGRepUtils.h"
#include "stairs/drawing/geometry/StairsGeomAccessor.h"

TEST(GeometryViews, OfAStairsWithStringers) {
  DrawnHouse house(quarterTurn);
  EXPECT_FALSE(StairsGeomAccessor::create(&house.run(0)));
  const Owner<StairsGeomAccessor> stairs = StairsGeomAccessor::create(&house.stairs());
  ASSERT_TRUE(stairs);
  EXPECT_TRUE(stairs->checkLandingJoins());
  const RunGeomInfo &lower = *stairs->findRunGeomInfo(house.runs[0]), &upper = *stairs->findRunGeomInfo(house.runs[1]);
  EXPECT_TRUE(lower.isFirstRun() && !lower.isLastRun() && !upper.isFirstRun() && upper.isLastRun());

  const SupportGeomInfo& stringer = *lower.getSupportGeomInfos(0).at(0);
  const double half = lower.getActualRunWidth() / 2, width = stringer.getSupportTypeWidth();
  EXPECT_NEAR(lower.getLeftOuterBoundary().second->first()->getEnd(0).y, half + width, 1e-9);
  EXPECT_NEAR(lower.getRightOuterBoundary().second->first()->getEnd(0).y, -half - width, 1e-9);
  ASSERT_TRUE(lower.getOutlineFace());
  EXPECT_NEAR(areaOf(*lower.getOutlineFace()), 2 * (half + width) * 5 * house.stairs().getActualTreadDepth(), 0.4);
  EXPECT_NEAR(stairs->getOutlineCurveLoops()->computeBBox()->getMin().y, -half - width, 1e-9);
  EXPECT_NEAR(stairs->findLandingGeomInfo(house.landings[0])->getOutlineLoops()->computeBBox()->getMin().y,
              -half - width, 1e-9);

  EXPECT_TRUE(stringer.getOutlineLoops()->isValid() && stringer.getOutlineLoops()->isCCW());
  EXPECT_NEAR(stringer.getTopElevation() - stringer.getBottomElevation(), 5 * house.stairs().getActualRiserHeight(),
              0.2);
  EXPECT_EQ(stairs->findJoinedSupportGeomInfos(lower.getSupportGeomInfos(1).at(0)->getElementId()).size(), 1u);
  EXPECT_EQ(stairs->getFlattenedPathCurves().computeBBox()->getMax().z, 0);
}

TEST(GeometryViews, GiveLeadersTheirAnchors) {
  DrawnHouse house(quarterTurn);
  const auto anchorY = [&](Element& element) {
    Owner<GCurve> curve;
    element.getLeaderHelper()->getLeaderAnchor(house.plan, curve, {2, -9, 0});
    return curve ? curve->getEnd(0).y : 1e9;
  };
  const RunGeomInfo run(house.run(0));
  const double outerEdge = run.getRightOuterBoundary().first->first()->getEnd(0).y;
  EXPECT_NEAR(anchorY(house.stairs()), outerEdge, 1e-9);
  EXPECT_NEAR(anchorY(*house.document.getElement(run.getSupportGeomInfos(1).at(0)->getElementId())), outerEdge, 1e-9);
  EXPECT_NEAR(anchorY(house.run(0)), 0, 1e-9);
  EXPECT_NEAR(anchorY(house.landing(0)), 0, 1e-9);
  Owner<GCurve> besideUpperFlight;
  house.stairs().getLeaderHelper()->getLeaderAnchor(house.plan, besideUpperFlight, {40, 6, 0});
  ASSERT_TRUE(besideUpperFlight);
  EXPECT_NEAR(besideUpperFlight->getEnd(0).x,
              RunGeomInfo(house.run(1)).getRightOuterBoundary().first->first()->getEnd(0).x, 1e-9);
}

TEST(GraphicsHelpers, DrawAStretchAboveAndAFaceBelow) {
  const CurveLoop loop = polyline({{0, 0, 0}, {2, 0, 0}, {2, 2, 0}, {4, 2, 0}});
  GGroup group;
  StairsGRepUtils::addCurveLoopPartToGroup(group, {0, 0, 3}, {0, 0, 5}, {&loop, 2, 1}, {&loop, 0, 1}, ElementId(9));
  CurveLoop drawn;
  for (const Drawing::Line& line : Drawing(group).lines) drawn.appendCopy(*line.curve);
  EXPECT_EQ(show(drawn), "(1,0,5.001)-(2,0,5.001)-(2,2,5.001)-(3,2,5.001)");

  Geometry faces;
  StairsGRepUtils::addFaceBetweenCurves(faces, GLine({0, 1, 0}, {4, 1, 0}), GLine({0, 0, 0}, {4, 0, 0}), ElementId(9));
  StairsGRepUtils::addFaceBetweenCurves(faces, GLine({0, 0, 0}, {4, 0, 1}), GLine({0, 1, 1}, {4, 1, 0}), ElementId(9));
  StairsGRepUtils::addFaceBetweenCurves(faces, *levelArc({}, 2, 0, pi / 2), *levelArc({}, 1, 0, pi / 2), ElementId(9));
  const auto made = faces.getFaces();
  ASSERT_EQ(made.size(), 3u);
  EXPECT_TRUE(made[0]->isPlanar() && !made[1]->isPlanar());
  EXPECT_EQ(show(made[0]->evaluate({}).normal), "(0,0,1)");
  EXPECT_NEAR(StairsGRepUtils::getFaceEdgeElevation(*made[0]), -0.001, 1e-12);
  EXPECT_NEAR(areaOf(*made[1]), 4, 1e-9);
  EXPECT_NEAR(areaOf(*made[2]), 3 * pi / 4, 1e-4);
}
