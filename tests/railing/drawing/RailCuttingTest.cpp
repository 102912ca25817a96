
#include "../host/Paths.h"
#include "Lumora/GRep.h"
#include "Orbisk/Geometry.h"
#include "Velkin/DBViewPlan.h"
#include "curves/CurveHistTypes.h"
#include "curves/CurveLoopUtils.h"
#include "fixtures/Drawings.h"
#include "fixtures/ShapedRuns.h"
#include "railing/drawing/RailCutting.h"
#include "railing/drawing/RailEdgeCuts.h"
#include "railing/drawing/RailingCurveLoopData.h"
#include "railing/drawing/RailingCuttingParams.h"
#include "railing/element/BaseRailing.h"
#include "railing/path/RailingSweepPath.h"
#include "stairs/annotation/CutMarkType.h"
#include "stairs/drawing/StairsCutMarkInfoCache.h"
#include "stairs/landing/StairsLanding.h"

namespace {

constexpr ElementId solid{901}, dashed{902};

void collectCurvesOfStyle(const GNode& node, ElementId style, CurveLoop& curves) {
  if (const auto* curve = as<GCurve>(&node); curve && curve->getGStyleId() == style) curves.appendCopy(*curve);
  for (int i = 0; as<GGroup>(&node) && i < node.numSubNodes(); ++i)
    collectCurvesOfStyle(*node.getSubNode(i), style, curves);
}

CurveLoop curvesOfStyle(const GNode& node, ElementId style) {
  CurveLoop curves;
  collectCurvesOfStyle(node, style, curves);
  return curves;
}

// The outer edge of a rail has the lines across its ends.
void addEndLines(GeomGenerator& generator, const CurveLoop& inner, RailingCurveLoopData& outer) {
  const auto across = [&](const XYZ& from, const XYZ& to, int end) {
    auto line = makeOwner<GLine>(from, to);
    line->setId(static_cast<CurveId>(generator.updateForCurve(nullptr, {CurveHistType::railOutlineCap, end, 0})));
    return line;
  };
  outer.m_loop->prepend(across(inner.first()->getEnd(0), outer.m_loop->first()->getEnd(0), 0));
  outer.m_loop->append(across(outer.m_loop->last()->getEnd(1), inner.last()->getEnd(1), 1));
  outer.m_heights.insert(outer.m_heights.begin(), 2, outer.m_heights.front());
  outer.m_heights.insert(outer.m_heights.end(), 2, outer.m_heights.back());
}

// Cuts a rail 0.2 wide, 3 above a railing path, for which no railing needs to be generated.
class RailCuttingTest : public ShapedRunsTest {
 protected:
  CutMarkType& markType() { return *document.get<CutMarkType>(type().getCutMarkTypeId()); }
  void addUShape() {
    const ElementId lower = addRun({0, 0, 0}, {9, 0, 0}).getId(), upper = addRun({9, 4, 5}, {0, 4, 5}).getId();
    edit([&] { StairsLanding::createAutomaticLanding(&document, lower, upper); });
  }
  void finish() {
    scope->commit();
    edit([&] { plan = DBViewPlan::createDeprecated(&document, {}, stairs->getBaseLevelId()); });
  }

  Owner<GGroup> drawRail(int location, bool flipped, double cutHeight) {
    CurveLoop sketch = inPlan(*stairs->getStairsRailingPaths()[location]);
    if (flipped) sketch.flip();
    return drawRail(sketch, cutHeight);
  }
  Owner<GGroup> drawRail(const CurveLoop& sketch, double cutHeight) {
    edit([&] { plan->setViewRange({.topClip = 20, .cutPlane = cutHeight}); });
    const CurveLoop path = layOn(*stairs, sketch);
    GeomIdCounter ids;
    GeomGenerator generator;
    generator.setIdCounter(&ids);
    std::array<RailingCurveLoopData, 2> edges;
    for (const int side : {0, 1}) {
      edges[side].m_loop = makeOwner<CurveLoop>();
      for (int i = 0; i < path.numCurves(); ++i) {
        const Owner<GCurve> flat = projectCurve(Plane(), *path.getCurve(i));
        Owner<GCurve> edge = flat->offset(side ? 0.1 : -0.1);
        edge->setId(static_cast<CurveId>(generator.updateForCurve(nullptr, {47, i, side})));
        edges[side].m_loop->append(std::move(edge));
        for (const XYZ& end : path.getCurve(i)->getEnds()) edges[side].m_heights.append(end.z);
      }
    }
    addEndLines(generator, *edges[0].m_loop, edges[1]);
    const KBZ_StairsRailingHostHelper host(*stairs);
    Owner<RailingCuttingParams> params;
    stairs->getOrCreateCachedCutMarkInfo(*plan);
    debugWarnings().clear();
    EXPECT_EQ(host.getCuttingParams(*plan, BaseRailing(), 0.1, params), ErrCode::ok);
    auto group = makeOwner<GGroup>();
    EXPECT_EQ(cutRailCurvesWithCuttingParams(host, group.get(), nullptr, *params,
                                             {{{&edges[0], &edges[1]}}, 3, solid, dashed, {}, &generator}),
              ErrCode::ok);
    EXPECT_EQ(takeWarnings(), std::vector<std::string>{});
    return group;
  }

  // The highest point of what is drawn below lies on the first line of the mark, the lowest of the rest on its last.
  void expectRailsBreakAtTheMark(std::initializer_list<double> cutHeights) {
    for (const double cutHeight : cutHeights)
      for (const int location : {0, 1})
        for (const bool flipped : {false, true}) {
          SCOPED_TRACE(testing::Message() << cutHeight << " " << location << " " << flipped);
          const Owner<GGroup> rail = drawRail(location, flipped, cutHeight);
          const auto& marks = stairs->getOrCreateCachedCutMarkInfo(*plan)->getCutMarkInfos();
          ASSERT_EQ(marks.size(), 1u);
          const StairsCutMarkInfo& mark = marks.begin()->second;
          for (const ElementId style : {solid, dashed}) {
            std::vector<XYZ> ends;
            const CurveLoop drawn = curvesOfStyle(*rail, style);
            for (const auto& curve : drawn.getCurveArray())
              std::ranges::copy(curve->getEnds(), std::back_inserter(ends));
            ASSERT_FALSE(ends.empty());
            const XYZ end = style == solid ? std::ranges::max(ends, {}, &XYZ::z) : std::ranges::min(ends, {}, &XYZ::z);
            const CurveLoop* line =
                style == dashed && mark.getSecondaryCutLine() ? mark.getSecondaryCutLine() : mark.getPrimaryCutLine();
            const XYZ level = atHeight(end, cutHeight);
            EXPECT_LT(StairsGRepUtils::findNearestCurveByPoint(*line, level)->closestPoint(level, false).distance, 0.15)
                << show(end);
            EXPECT_NEAR(end.z, cutHeight + 3, 1.5);
          }
        }
  }

  DBViewPlan* plan = nullptr;
};

// One that goes past the corner before it ends, as the hand rail below a step in height, stays on its own flight.
TEST(RailsBesideTheirPath, BelongToTheCornerThatTheyPassOutside) {
  RailingSweepPath path;
  const XYZ corners[] = {{0, 0, 0}, {10, 0, 5}, {10, 10, 5}};
  for (const int i : {0, 1}) {
    const GLine plan(atHeight(corners[i], 0), atHeight(corners[i + 1], 0));
    auto segment = makeOwner<RailingSweepSegment>(&plan);
    segment->acquireOneSegmentProjectionData(
        makeOwner<RailingSweepSegment::Piece>(makeOwner<GLine>(corners[i], corners[i + 1]), nullptr, plan.copy()));
    path.appendSweepSegment(std::move(segment));
  }
  const std::pair<XYZ, XYZ> cases[] = {
      {{4, -1, 2}, {4, 0, 2}},  {{10.5, -1, 5}, {10, 0, 5}}, {{11, -1, 5}, {10, 0, 5}}, {{11, -0.5, 5}, {10, 0, 5}},
      {{11, 3, 5}, {10, 3, 5}}, {{-2, -1, 0}, {-2, 0, 0}},   {{11, 12, 5}, {10, 12, 5}}};
  for (const auto& [place, onPath] : cases) EXPECT_EQ(show(moveToRailingPath(&path, 1, place)), show(onPath));
}

TEST_F(RailCuttingTest, AStraightRailIsClosedAlongTheMarkAndFilledBelowIt) {
  addRun({0, 0, 0}, {19, 0, 0});
  finish();
  edit([&] { markType().setRotationAngle(0); });
  const Owner<GGroup> rail = drawRail(0, false, 4.25);
  EXPECT_EQ(show(curvesOfStyle(*rail, solid)),
            "(0,-1.4,3.5)-(7,-1.4,7) (0,-1.4,3.5)-(0,-1.6,3.5)-(7,-1.6,7) (7,-1.6,7.001)-(7,-1.4,7.001)");
  EXPECT_EQ(show(curvesOfStyle(*rail, dashed)), "(7,-1.4,7)-(19,-1.4,13) (7,-1.6,7)-(19,-1.6,13)-(19,-1.4,13)");
  int faces = 0;
  for (int i = 0; i < rail->numSubNodes(); ++i) faces += as<Geometry>(rail->getSubNode(i)) != nullptr;
  EXPECT_EQ(faces, 1);
}

TEST_F(RailCuttingTest, ARailThatEndsOnTheMarkIsClosedByItsOwnEndLine) {
  addRun({0, 0, 0}, {19, 0, 0});
  finish();
  edit([&] { markType().setRotationAngle(0); });
  const Owner<GGroup> below = drawRail(polyline({{0, -1.5, 0}, {7, -1.5, 0}}), 4.25);
  EXPECT_EQ(show(curvesOfStyle(*below, solid)),
            "(0,-1.4,3.5)-(7,-1.4,7) (0,-1.4,3.5)-(0,-1.6,3.5)-(7,-1.6,7)-(7,-1.4,7)");
  EXPECT_EQ(curvesOfStyle(*below, dashed).numCurves(), 0);
  const Owner<GGroup> above = drawRail(polyline({{7, -1.5, 0}, {19, -1.5, 0}}), 4.25);
  EXPECT_EQ(curvesOfStyle(*above, solid).numCurves(), 0);
}

TEST_F(RailCuttingTest, RailsOfAUShapeBreakOnTheRunThatIsCut) {
  addUShape();
  finish();
  expectRailsBreakAtTheMark({2.2, 7.2});
}

TEST_F(RailCuttingTest, NothingIsDrawnBetweenTheLinesOfADoubleMark) {
  addUShape();
  finish();
  edit([&] {
    markType().setCutLineType(CutLineType::DoubleLine);
    markType().setExtensionDistanceToBoundary(0);
  });
  expectRailsBreakAtTheMark({2.2, 7.2});
}

// A mark that lies aslant may cross one edge before a joint of the rail and the other one behind it.
TEST_F(RailCuttingTest, EachEdgeBreaksWhereTheMarkCrossesIt) {
  addRun({0, 0, 0}, {19, 0, 0});
  finish();
  edit([&] { markType().setRotationAngle(pi / 4); });
  const auto measureFilled = [](const GGroup& rail) {
    double filled = 0;
    for (const Drawing::Area& area : Drawing(rail).areas) filled += areaOf(*area.face);
    return filled;
  };
  const auto findBreaks = [&](const CurveLoop& sketch) {
    std::array<double, 2> breaks{};
    const Owner<GGroup> rail = drawRail(sketch, 4.25);
    const CurveLoop below = curvesOfStyle(*rail, solid);
    for (const Owner<GCurve>& curve : below.getCurveArray())
      for (const XYZ& end : curve->getEnds()) breaks[end.y < -1.5] = std::max(breaks[end.y < -1.5], end.x);
    EXPECT_NEAR(measureFilled(*rail), 0.2 * (breaks[0] + breaks[1]) / 2, 1e-6);
    return breaks;
  };
  const auto [inner, outer] = findBreaks(polyline({{0, -1.5, 0}, {19, -1.5, 0}}));
  EXPECT_GT(std::abs(inner - outer), 0.1);
  for (const double share : {0.2, 0.5, 0.8}) {
    const auto breaks = findBreaks(polyline({{0, -1.5, 0}, {inner + (outer - inner) * share, -1.5, 0}, {19, -1.5, 0}}));
    EXPECT_NEAR(breaks[0], inner, 1e-6) << share;
    EXPECT_NEAR(breaks[1], outer, 1e-6) << share;

    // The line across an end of the rail is divided too.
    const auto [nearer, farther] = std::minmax(inner, outer);
    const double beyond = (farther - nearer) * share;
    for (const bool flipped : {false, true}) {
      CurveLoop path = polyline({{0, -1.5, 0}, {nearer + beyond, -1.5, 0}});
      if (flipped) path.flip();
      const Owner<GGroup> rail = drawRail(path, 4.25);
      EXPECT_NEAR(measureFilled(*rail), 0.2 * (nearer + beyond * (1 - share / 2)), 1e-6);
      double length = 0;
      const CurveLoop below = curvesOfStyle(*rail, solid);
      for (const Owner<GCurve>& curve : below.getCurveArray())
        length += vecLength2d(curve->getEnd(1) - curve->getEnd(0));
      EXPECT_NEAR(length, 2 * nearer + beyond + 0.2 * (2 - share) + std::hypot(beyond, 0.2 * share), 1e-6);
    }
  }
}

// One edge of the rail ends before the line, the other one behind it, over the first flight.
TEST_F(RailCuttingTest, ARailThatEndsWithinTheMarkIsCutOnItsOwnFlight) {
  const ElementId first = addRun({0, 0, 0}, {9, 0, 0}).getId(), second = addRun({9, 4, 5}, {0, 4, 5}).getId(),
                  third = addRun({0, 0, 10}, {9, 0, 10}).getId();
  edit([&] { StairsLanding::createAutomaticLanding(&document, first, second); });
  edit([&] { StairsLanding::createAutomaticLanding(&document, second, third); });
  finish();
  for (double end = 0.1; end < 2; end += 0.03) {
    const Owner<GGroup> rail =
        drawRail(polyline({{0, 1.5, 0}, {9, 1.5, 0}, {9, 2.5, 0}, {0, 2.5, 0}, {0, 1.5, 0}, {end, 1.5, 0}}), 10.5);
    const CurveLoop overhead = curvesOfStyle(*rail, dashed);
    for (const Owner<GCurve>& curve : overhead.getCurveArray())
      EXPECT_GT(std::min(curve->getEnd(0).z, curve->getEnd(1).z), 12) << end << " " << show(curve->getEnd(0));
  }
}

TEST_F(RailCuttingTest, RailsOfASpiralBreakAtTheMark) {
  addSpiral(4, -4.8);
  finish();
  expectRailsBreakAtTheMark({1.2, 8.2});
}

}  // namespace
