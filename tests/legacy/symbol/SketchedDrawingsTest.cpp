#include "Lumora/InstanceQueries.h"
#include "SketchedSolids.h"
#include "TolvaneDB/StyleSettings.h"
#include "Velkin/DBViewSection.h"
#include "fixtures/Drawings.h"
#include "fixtures/Railings.h"
#include "legacy/drawing/PlanCutLine.h"
#include "legacy/drawing/WalkingArrow.h"
#include "railing/drawing/RailingCuttingParams.h"
#include "railing/host/RailingHostHelper.h"

namespace {

constexpr ElementId belowCut{-2000120}, aboveCut{-2000935}, stringersAbove{-2000124}, upArrow{-2000130},
    downArrow{-2000131};

class SketchedDrawings : public SketchedSolids {
 protected:
  // Ends the transaction.
  DBViewPlan& planOf(ElementId level, double cutHeight, DBViewKind kind = DBViewKind::FloorPlan) {
    if (!std::exchange(m_isCommitted, true)) EXPECT_EQ(transaction.commit(), TransactionStatus::Committed);
    DBViewPlan& plan = addPlan(document, level, kind);
    setCutHeight(plan, cutHeight);
    return plan;
  }

 private:
  bool m_isCommitted = false;
};

// The line crosses the middle at x = 4, from 2.75 beside the left stringer to 5.25 beside the right one.
TEST_F(SketchedDrawings, FloorPlanBreaksAtTheCutLine) {
  type().setCutlineJagged(false);
  drawStraight();
  finish();
  const Drawing plan(planOf(ground, 2.2));
  EXPECT_NEAR(plan.lengthOf({aboveCut}), 6 + 3.5 * 3, 1e-6);
  EXPECT_NEAR(plan.lengthOf({stringersAbove}), 4 * 3 + 2 * 0.2, 1e-6);
  EXPECT_NEAR(plan.areaOf(belowCut), 4 * 3, 0.02);
  EXPECT_NEAR(plan.lengthOf({upArrow}), 3 + 1, 1e-6);
  EXPECT_EQ(plan.texts, std::vector<std::string>{"UP"});
}

TEST_F(SketchedDrawings, StringersCanBeSplitByTheLineAlone) {
  drawStraight();
  finish();
  const std::optional<PlanCutLine> cut = computeSharedCutline(stairs(), planOf(ground, 2.2));
  Owner<Geometry> stringers = symbol().getClosedStringerGeom()->copy();
  stringers->setGeomGenerator(nullptr);
  ASSERT_EQ(splitGeometryByStairsCutline(*stringers, cut->group.get(), {-1, 15}), ErrCode::ok);
  std::vector<double> ends;
  for (const Owner<Geometry>& part : splitGeometryComponents(*stringers))
    ends.push_back(part->computeBBox()->getMax().x);
  ASSERT_EQ(ends.size(), 2u);
  EXPECT_NEAR(std::ranges::min(ends), 2.75 + 0.2 * 2.5 / 3.4, 1e-6);
  EXPECT_NEAR(std::ranges::max(ends), 5.25, 1e-6);
}

TEST_F(SketchedDrawings, CutAtTheLastTreadStaysInItsFlight) {
  type().setCutlineJagged(false);
  drawStraight();
  finish();
  const Drawing plan(planOf(ground, 2.7));
  EXPECT_NEAR(plan.lengthOf({aboveCut}), 4 + 2.5 * 3, 1e-6);
  EXPECT_NEAR(plan.lengthOf({stringersAbove}), 4 * 2 + 2 * 0.2, 1e-6);
  for (const Drawing::Line& line : plan.lines) EXPECT_LT(line.curve->getEnd(1).z, 4.5);
}

TEST_F(SketchedDrawings, PlansAboveAndOfTheCeilingShowItWhole) {
  drawLShape();
  const ElementId across = sketch().draw(3, GLine({3, 0, 0}, {4.5, 1.5, 0}));
  stairs().getRunInfoForWrite(0).m_landingCenterLineIds = {across};
  stairs().setParameterValue(ElementId(LegacyStairsParameter::alwaysUseUp), IntegerParameterValue(1));
  finish();
  const Drawing above(planOf(upper, 4));
  EXPECT_NEAR(above.areaOf(belowCut), 27, 1e-6);
  EXPECT_EQ(above.lengthOf({aboveCut, stringersAbove, downArrow}), 0);
  EXPECT_NEAR(above.lengthOf({upArrow}), 6 + 1.5 * std::sqrt(2) + 1, 1e-6);

  // The boundaries, and the risers at the ends of both runs.
  const Drawing ceiling(planOf(ground, 2.2, DBViewKind::CeilingPlan));
  EXPECT_NEAR(ceiling.lengthOf({aboveCut}), 6 + 12 + 4 * 3, 1e-6);
  EXPECT_TRUE(ceiling.texts.empty());
}

TEST_F(SketchedDrawings, MiddleStoreyShowsTwoFlights) {
  drawStraight();
  finish();
  stairs().setMultistoryTopId(document.addElement(makeOwner<Level>(&document, 12.)));
  const Drawing plan(planOf(upper, 2.2));
  EXPECT_EQ(plan.texts, (std::vector<std::string>{"DOWN", "UP"}));
  EXPECT_NEAR(plan.lengthOf({upArrow}), 3 + 1, 1e-6);
  EXPECT_NEAR(plan.lengthOf({downArrow}), 2 + 1, 1e-6);

  const DBViewSection section(&document, {0, 0, 0}, {0, 1, 0});
  bool shown = false;
  const Owner<GRep> cut = stairs().generateGRep(section, &shown);
  ASSERT_TRUE(cut);
  ASSERT_EQ(collectGeometries(*cut).size(), 3u);
  const PlacedGeometry top = collectGeometries(*cut).back();
  double volume = 0;
  top.geometry->computeVolume(volume);
  EXPECT_NEAR(2 * volume, symbol().getTreadVolume() + symbol().getRiserVolume() + symbol().getStringerVolume(), 1e-6);
  EXPECT_EQ(top.placement.origin.z, 8);
}

TEST_F(SketchedDrawings, RailsBreakAtTheSameLine) {
  defaultRailingType(document);
  drawStraight();
  finish();
  const DBViewPlan& plan = planOf(ground, 2.2);
  const BaseRailing& railing = *document.all<BaseRailing>()[0];
  Owner<RailingCuttingParams> params;
  ASSERT_EQ(RailingHostHelper::create(&railing)->getCuttingParams(plan, railing, 0.5, params), ErrCode::ok);
  ASSERT_TRUE(params->bottom && !params->top);
  const CurveLoop& outline = *params->bottom->getFirstCutLines();
  EXPECT_TRUE(vecAlmostEqual(outline.first()->getEnd(0), {0, -2.01, 0}));
  EXPECT_TRUE(vecAlmostEqual(outline.first()->getEnd(1), {5.25, -2.01, 0}));
  EXPECT_TRUE(vecAlmostEqual(outline.last()->getEnd(0), {2.75, 2.01, 0}));
  const ElementId topRailsAbove(-2000950);
  const double shorter = 7 - 5.103, longer = 7 - 2.897, width = 1. / 6;
  EXPECT_NEAR(Drawing(plan).lengthOf({topRailsAbove}), 2 * (shorter + longer + width), 0.01);
}

TEST_F(SketchedDrawings, OpenSketchCountsItsRisers) {
  sketch().run(GLine({0, 0, 0}, {4, 0, 0}));
  regenerate();
  auto* added = document.get<DBViewPlan>(document.addElement(makeOwner<DBViewPlan>(&document, ground)));
  EXPECT_EQ(Drawing(*stairs().generateGRep(*added, nullptr)).texts,
            std::vector<std::string>{"5 risers drawn, 3 to go"});
}

TEST(WalkingArrow, EndsHalfAStepOrMoreFromTheCut) {
  EXPECT_EQ(findArrowEndParam(0, 3.3, 1, false), 2);
  EXPECT_EQ(findArrowEndParam(0, 3.7, 1, false), 3);
  EXPECT_EQ(findArrowEndParam(0, 3.3, 1, true), 4);
  EXPECT_EQ(findArrowEndParam(0, 3.7, 1, true), 5);
}

}  // namespace
