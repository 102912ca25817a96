/*
 * Draws plans of sketched stairs at a chosen cut height and measures what appears: lengths and
 * areas by category, texts, and solids. A typical test sets the type, draws flights, calls
 * finish() and then planOf(), which commits the transaction, so sketch and type have to be ready
 * by then. Drawing gathers the lines, areas and texts of the view. Many expected sums rest on the
 * straight stairs: seven treads, 1 deep and 3 wide, with risers of 0.5. Where the break itself
 * matters, computeSharedCutline() supplies the line to compare with.
 */
#include "Lumora/InstanceQueries.h"
#include "SketchedSolids.h"
#include "TolvaneDB/StyleSettings.h"
#include "Velkin/DBViewSection.h"
#include "fixtures/Drawings.h"
#include "fixtures/Railings.h"
#include "frame/Categories.h"
#include "legacy/drawing/PlanCutLine.h"
#include "legacy/drawing/WalkingArrow.h"
#include "railing/drawing/RailingCuttingParams.h"
#include "railing/host/RailingHostHelper.h"
#include "railing/symbol/Balusters.h"

namespace {

constexpr ElementId belowCut{-2000120}, aboveCut{-2000935}, stringersAbove{-2000124}, upArrow{-2000130},
    downArrow{-2000131};

class SketchedDrawings : public SketchedSolids {
 protected:
  // Ends the transaction.
  DBViewPlan& planOf(ElementId level, double cutHeight, DBViewKind kind = DBViewKind::FloorPlan) {
    // The exchange makes only the first call commit, so a test may ask for several plans in a row.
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
  // A height of 2.2 falls within the riser at x = 4, which climbs from 2 to 2.5. The slant of the
  // line cancels out in the sums, as one side gains what the other loses. Above the cut remain two
  // boundaries of 3 on average and the risers at 5, 6 and 7 with half of the one at 4, hence 3.5 *
  // 3. The four stringer edges also average 3, and each stringer adds an end of 0.2.
  const Drawing plan(planOf(ground, 2.2));
  EXPECT_NEAR(plan.lengthOf({aboveCut}), 6 + 3.5 * 3, 1e-6);
  EXPECT_NEAR(plan.lengthOf({stringersAbove}), 4 * 3 + 2 * 0.2, 1e-6);
  EXPECT_NEAR(plan.areaOf(belowCut), 4 * 3, 0.02);
  EXPECT_NEAR(plan.lengthOf({upArrow}), 3 + 1, 1e-6);
  EXPECT_EQ(plan.texts, std::vector<std::string>{"UP"});
}

TEST_F(SketchedDrawings, AnOpenSketchShowsInAPassingView) {
  drawStraight();
  const DBViewPlan passing(&document, ground);  // that is never added
  EXPECT_TRUE(passing.getGRep_Impl(stairsId));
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
  // Two components are left, the lower parts of both stringers; an upper part would reach x = 7.
  // The line moves 2.5 in x over the full width of 3.4. The left stringer therefore reaches
  // farthest at its inner face, 0.2 in from the edge, and the right one at its outer face.
  ASSERT_EQ(ends.size(), 2u);
  EXPECT_NEAR(std::ranges::min(ends), 2.75 + 0.2 * 2.5 / 3.4, 1e-6);
  EXPECT_NEAR(std::ranges::max(ends), 5.25, 1e-6);
}

// Treads that taper to the inner corner at (3, 3), or its mirror image: the mark must not run on down the upper flight.
class WinderDrawings : public SketchedDrawings, public testing::WithParamInterface<double> {
 protected:
  XYZ at(double x, double y) const { return {x, GetParam() * y, 0}; }
  // From 0 at the foot to 9 at the top. In the corner the treads from 3 to 6 meet.
  double progressAt(const XYZ& point) const {
    const double x = point.x, y = GetParam() * point.y;
    // In the first flight progress is x, in the upper one y + 3, and in the corner the angle about
    // (3, 3): the point (4.5, 1.5) lies at 45 degrees and gives 4.5. The limit of 3.25 keeps the
    // lower flight's inner stringer, which stands 0.2 beyond y = 3, with its own flight.
    if (x < 3 && y < 3.25) return x;
    return y > 3 ? y + 3 : 3 + 3 * std::atan2(x - 3, 3 - y) / (pi / 2);
  }
  // Area of the plan from the foot to the mark, by the shoelace formula. The inner corner joins
  // the outline once the mark has passed it on the inside, and the outer corner once the mark's
  // outer end has left y = 0. Swapping the ends for the mirror image keeps the outline from
  // crossing itself, and the absolute value removes the sign that mirroring turns round.
  double areaBefore(const GLine& mark) const {
    XYZ inner = mark.getEnd(0), outer = mark.getEnd(1);
    if (GetParam() < 0) std::swap(inner, outer);
    std::vector<XYZ> outline{at(0, 3), at(0, 0), outer, inner};
    if (GetParam() * inner.y > 3) outline.push_back(at(3, 3));
    if (GetParam() * outer.y > 0) outline.insert(outline.begin() + 2, at(6, 0));
    double area = 0;
    for (std::size_t i = 0; i < outline.size(); ++i)
      area += vecCross2d(outline[i], outline[(i + 1) % outline.size()]) / 2;
    return std::abs(area);
  }
};
INSTANTIATE_TEST_SUITE_P(Turning, WinderDrawings, testing::Values(1, -1));

TEST_P(WinderDrawings, LieBeforeTheMarkOrOverhead) {
  stairs().setParameterValue(ElementId(-1007201),
                             ElementIdParameterValue(document.addElement(makeOwner<Level>(&document, 5.))));
  for (const double inner : {3., 0.}) {
    sketch().boundary(at(0, inner), at(6 - inner, inner));
    sketch().boundary(at(6 - inner, inner), at(6 - inner, 6));
  }
  // Ten risers part nine treads: three in the lower flight, three round the corner and three in
  // the upper flight. These are the 0 to 9 that progressAt() counts.
  for (const double x : {0, 1, 2, 3}) sketch().riser(at(x, 3), at(x, 0));
  sketch().riser(at(3, 3), at(4.7, 0));
  sketch().riser(at(3, 3), at(6, 1.3));
  for (const double y : {3, 4, 5, 6}) sketch().riser(at(3, y), at(6, y));
  finish();
  // A cut at 9 passes above the whole stairs, so this drawing gives the total length of lines that
  // the broken plans must add up to.
  DBViewPlan& plan = planOf(ground, 9);
  const Drawing seenFromAbove(plan);
  const double whole = seenFromAbove.lengthOf({belowCut});
  // Ten points on each line are set against each tread in whose outline they fall. A line below
  // such a tread would be hidden from above and must not be drawn.
  for (const Drawing::Line& line : seenFromAbove.lines)
    for (double share = 0.05; share < 1; share += 0.1)
      for (const Drawing::Area& tread : seenFromAbove.areas) {
        const XYZ point = line.curve->evaluate(share, true),
                  onTread = atHeight(point, tread.face->computeBBox().getMax().z);
        int state = WithinState::outside;
        tread.face->pntxyzWithinFace(onTread, 1e-3, state);
        if (line.category == belowCut && state != WithinState::outside)
          EXPECT_GE(point.z, onTread.z - 1e-6) << "hidden at " << show(point);
      }
  for (const double height : {0.6, 1.1, 1.6, 2.1, 2.6, 3.1, 3.6, 4.1}) {
    SCOPED_TRACE(height);
    setCutHeight(plan, height);
    const std::optional<PlanCutLine> cut = computeSharedCutline(stairs(), plan);
    // The interval starts reversed, from 9 to 0, so the first sample sets both ends. It then spans
    // the progress that the mark covers, which can be several treads near the corner, where they
    // meet.
    Interval mark{9, 0};
    for (const double along : {0.01, 0.5, 0.99}) {
      const double progress = progressAt(cut->line->evaluate(along, true));
      mark = {std::min(mark.start, progress), std::max(mark.end, progress)};
    }
    // The pieces of the mark without a style of their own are counted among the drawn lines too.
    // Without them, cutting only moves length from one category to the other, and the sum stays
    // that of the uncut plan.
    double lengthOfMark = 0;
    for (int i = 0; i < cut->group->numSubNodes(); ++i)
      if (const auto& piece = static_cast<const GCurve&>(*cut->group->getSubNode(i)); !piece.getGStyleId().isValid())
        lengthOfMark += vecLength2d(piece.getEnd(1) - piece.getEnd(0));

    const Drawing drawing(plan);
    EXPECT_NEAR(drawing.lengthOf({belowCut}) + drawing.lengthOf({aboveCut}) - lengthOfMark, whole, 1e-6);
    EXPECT_NEAR(drawing.areaOf(belowCut), areaBefore(static_cast<const GLine&>(*cut->line)), 1e-6);
    constexpr double slack = 0.6;  // of the zigzag
    for (const Drawing::Line& line : drawing.lines) {
      // Each line is judged by its middle. Lines below the cut are held against the far end of the
      // mark and lines above it against the near end, because a slanting mark has both kinds at
      // the same progress.
      const double progress = progressAt(line.curve->evaluate(0.5, true));
      if (line.category == belowCut) EXPECT_LT(progress, mark.end + slack);
      if (line.category == aboveCut || line.category == stringersAbove) EXPECT_GT(progress, mark.start - slack);
    }
    const Owner<GRep> graphics = plan.draw();
    for (const PlacedGeometry& solid : collectGeometries(*graphics))
      if (solid.geometry->getSolidBody().getShape()) {
        const Outline box = *solid.geometry->computeBBox();
        // In the upper flight y is progress less 3, so a mark ending at 7 allows solids up to 4 +
        // slack. Before that the limit stays at 3, as far as the lower flight and the corner
        // reach. The mirror image is measured at its lowest y.
        EXPECT_LT(GetParam() * (GetParam() > 0 ? box.getMax() : box.getMin()).y, std::max(mark.end - 3, 3.) + slack);
      }
  }
}

TEST_F(SketchedDrawings, CutAtTheLastTreadStaysInItsFlight) {
  type().setCutlineJagged(false);
  drawStraight();
  finish();
  // Now the riser at x = 5 is cut, which climbs from 2.5 to 3. Two boundaries of 2 remain, then
  // the risers at 6 and 7 with half of the one at 5, and four stringer edges of 2 with their ends.
  const Drawing plan(planOf(ground, 2.7));
  EXPECT_NEAR(plan.lengthOf({aboveCut}), 4 + 2.5 * 3, 1e-6);
  EXPECT_NEAR(plan.lengthOf({stringersAbove}), 4 * 2 + 2 * 0.2, 1e-6);
  for (const Drawing::Line& line : plan.lines) EXPECT_LT(line.curve->getEnd(1).z, 4.5);
}

TEST_F(SketchedDrawings, OneSeesItWholeAlsoWhereOnlyStringersReachIntoTheCut) {
  drawStraight();
  finish();
  const double top = box().getMax().z;
  // The case exists only if something stands above 4.01. The last tread lies at 3.5, but the upper
  // ends of the closed stringers come to about 4.013.
  EXPECT_GT(top, 4.01);
  const Drawing plan(planOf(ground, 4.01));
  EXPECT_EQ(plan.texts, std::vector<std::string>{"DOWN"});
  EXPECT_NEAR(plan.areaOf(belowCut), 21, 1e-6);
  for (const Drawing::Line& line : plan.lines) EXPECT_LT(line.curve->getEnd(1).z, top);
}

TEST_F(SketchedDrawings, PlansAboveAndOfTheCeilingShowItWhole) {
  drawLShape();
  const ElementId across = sketch().draw(3, GLine({3, 0, 0}, {4.5, 1.5, 0}));
  stairs().getRunInfoForWrite(0).m_landingCenterLineIds = {across};
  stairs().setParameterValue(ElementId(LegacyStairsParameter::alwaysUseUp), IntegerParameterValue(1));
  finish();
  const Drawing above(planOf(upper, 4));
  // Two flights of 9 and a landing of 9 make 27. The arrow follows both runs, 3 each, and the line
  // across the landing, 1.5 * sqrt(2) long; its head adds 1.
  EXPECT_NEAR(above.areaOf(belowCut), 27, 1e-6);
  EXPECT_EQ(above.lengthOf({aboveCut, stringersAbove, downArrow}), 0);
  EXPECT_NEAR(above.lengthOf({upArrow}), 6 + 1.5 * std::sqrt(2) + 1, 1e-6);

  // The boundaries, and the risers at the ends of both runs.
  const Drawing ceiling(planOf(ground, 2.2, DBViewKind::CeilingPlan));
  // The inner boundaries are 3 + 3 long and the outer ones 6 + 6.
  EXPECT_NEAR(ceiling.lengthOf({aboveCut}), 6 + 12 + 4 * 3, 1e-6);
  EXPECT_TRUE(ceiling.texts.empty());
}

// The line stops short of the cut by a tread, here on the first riser of the second run.
TEST_F(SketchedDrawings, TheHeadOfTheArrowStandsOnTheRunThatIsCut) {
  drawLShape();
  finish();
  int numTips = 0;
  for (const Drawing::Line& line : Drawing(planOf(ground, 2.7)).lines)
    if (line.category == upArrow) numTips += vecLength2d(line.curve->getEnd(1) - XYZ(4.5, 1.5, 0)) < 1e-6;
  EXPECT_EQ(numTips, 2);
}

TEST_F(SketchedDrawings, MiddleStoreyShowsTwoFlights) {
  drawStraight();
  finish();
  stairs().setMultistoryTopId(document.addElement(makeOwner<Level>(&document, 12.)));
  const Drawing plan(planOf(upper, 2.2));
  EXPECT_EQ(plan.texts, (std::vector<std::string>{"DOWN", "UP"}));
  // Both arrows keep a tread away from the cut at x = 4: the one up ends at 3, and the one down
  // runs from 7 to 5.
  EXPECT_NEAR(plan.lengthOf({upArrow}), 3 + 1, 1e-6);
  EXPECT_NEAR(plan.lengthOf({downArrow}), 2 + 1, 1e-6);

  // The section runs along the middle of the flight, so each of the three storeys shows half of
  // its solids. The last one is placed at 8, two storeys of 4 up.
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
  const CurveLoop& line = *getCutLines(params->bottom->cutLoops.front())[0].extended;
  EXPECT_TRUE(vecAlmostEqual(line.first()->getEnd(0), {5.25, -2.21, 0}));  // as far beyond the stringers as rails lie
  EXPECT_TRUE(vecAlmostEqual(line.last()->getEnd(1), {2.75, 2.21, 0}));
  const ElementId topRailsAbove(-2000950);
  // The top rails run above the boundaries at y = -1.5 and 1.5, where the line stands 1.5 * 2.5 /
  // 3.4 = 1.103 to either side of x = 4. Each remaining rail has two long edges and one end.
  const double shorter = 7 - 5.103, longer = 7 - 2.897, width = 1. / 6;
  EXPECT_NEAR(Drawing(plan).lengthOf({topRailsAbove}), 2 * (shorter + longer + width), 0.01);
}

TEST_F(SketchedDrawings, PlainRailsBreakWhicheverWayTheyRun) {
  drawStraight();
  finish();
  const BarRailingType type(document);
  for (const bool isDown : {false, true}) {
    const XYZ foot{0, -1, 0}, top{7, -1, 0};
    const CurveLoop path = polyline({isDown ? top : foot, isDown ? foot : top});
    BaseRailing::create(&document, &path, type.id, ground)->setHostId(stairsId);
  }
  const DBViewPlan& plan = planOf(ground, 2.2);
  // At y = -1 the line has moved on from x = 4 by 2.5 / 3.4, so the rail breaks at about 4.735.
  // Its slanting end is width * hypot(1, slope) long and counts only below the cut. The direction
  // of the path must not change any of this.
  const double slope = 2.5 / 3.4, broken = 4 + slope, width = 0.2;
  for (const BaseRailing* railing : document.all<BaseRailing>()) {
    const Drawing drawing(*plan.getGRep_Impl(railing->getId()));
    EXPECT_NEAR(drawing.areaOf(RailingCategory::rails.below), width * broken, 1e-6);
    EXPECT_NEAR(drawing.lengthOf({RailingCategory::rails.below}), 2 * broken + width + width * std::hypot(1, slope),
                1e-6);
    EXPECT_NEAR(drawing.lengthOf({RailingCategory::rails.above}), 2 * (7 - broken) + width, 1e-6);
    for (const Drawing::Line& line : drawing.lines)
      EXPECT_EQ(line.category == RailingCategory::rails.above, line.curve->evaluate(0.5, true).x > broken + width);
  }
}

TEST_F(SketchedDrawings, PlainRailsAreFilledBehindACornerThatOnlyOneEdgeRounds) {
  drawStraight();
  finish();
  // The short piece at the corner is 0.07 long. Set off inwards by half the width, 0.1, it would
  // lose 0.083 and vanish, so only the outer edge has it.
  const CurveLoop path = polyline({{0, -1, 0}, {5, -1, 0}, {5.05, -0.95, 0}, {5.05, 1, 0}});
  BaseRailing::create(&document, &path, BarRailingType(document).id, ground)->setHostId(stairsId);
  const Drawing plan(*planOf(ground, 100).getGRep_Impl(document.all<BaseRailing>()[0]->getId()));
  constexpr double width = 0.2;
  EXPECT_NEAR(plan.areaOf(RailingCategory::rails.below), width * (5 + 0.07 + 1.95), 0.01);
}

// The line of the upper flight, drawn on, would also part the lower one.
TEST_F(SketchedDrawings, BalustersOfAUShapeStandAsFarAsTheCutLine) {
  setRailingsTypeForStairs(&document, BarRailingType(document).id, true);
  sketch().run(GLine({0, 0, 0}, {4, 0, 0}));
  sketch().run(GLine({4, 4, 0}, {1, 4, 0}));
  finish();
  const DBViewPlan& plan = planOf(ground, 3.2);
  const XYZ inner{3.5529, 2.5, 0}, outer{1.3471, 5.5, 0};
  for (const BaseRailing* railing : document.all<BaseRailing>()) {
    const auto graphics = plan.getGRep_Impl(railing->getId());
    const std::vector<PlacedGeometry> drawn = collectGeometries(*graphics);
    for (const Baluster& bar : balustersOf(*railing)) {
      // The flights are told apart at y = 2, in the well between them, and the bars of the lower
      // one all count as before the cut. In the upper flight the sign of the cross product tells
      // the side: (4, 4), where that flight starts, gives a negative one.
      const bool isBefore = bar.foot.y < 2 || vecCross2d(outer - inner, bar.foot - inner) < 0;
      const auto isBar = [&](const PlacedGeometry& body) { return vecDist(body.placement.origin, bar.foot) < 1e-3; };
      EXPECT_EQ(std::ranges::any_of(drawn, isBar), isBefore) << show(bar.foot);
    }
  }
}

TEST_F(SketchedDrawings, OpenSketchCountsItsRisers) {
  sketch().run(GLine({0, 0, 0}, {4, 0, 0}));
  regenerate();
  // The plan is added by hand, as planOf() would commit while the sketch is still open. The run of
  // 4 has five risers, and the storey needs eight.
  auto* added = document.get<DBViewPlan>(document.addElement(makeOwner<DBViewPlan>(&document, ground)));
  EXPECT_EQ(Drawing(*stairs().generateGRep(*added, nullptr)).texts,
            std::vector<std::string>{"5 risers drawn, 3 to go"});
}

TEST(WalkingArrow, EndsHalfAStepOrMoreFromTheCut) {
  // The end is the last whole step at least half a step from the cut: going up to 3.3 that is 2,
  // since 3 would be only 0.3 away. Coming down it is 4, which is 0.7 away. At 3.5 both neighbours
  // are just far enough, and a hair to either side must not make the end jump.
  EXPECT_EQ(findArrowEndParam(0, 3.3, 1, false), 2);
  EXPECT_EQ(findArrowEndParam(0, 3.7, 1, false), 3);
  EXPECT_EQ(findArrowEndParam(0, 3.3, 1, true), 4);
  EXPECT_EQ(findArrowEndParam(0, 3.7, 1, true), 5);
  for (const double hair : {-1e-6, 0., 1e-6}) {
    EXPECT_EQ(findArrowEndParam(0, 3.5 + hair, 1, false), 3) << hair;
    EXPECT_EQ(findArrowEndParam(0, 3.5 + hair, 1, true), 4) << hair;
  }
}

}  // namespace
