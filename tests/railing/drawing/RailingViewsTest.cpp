#include "../symbol/Balusters.h"
#include "Drumvel/Floor.h"
#include "Lumora/GVisitor.h"
#include "Lumora/InstanceQueries.h"
#include "Orbisk/Relations.h"
#include "Velkin/DBView3d.h"
#include "Velkin/DBViewSection.h"
#include "Velkin/SplitHelper.h"
#include "curves/CurveLoopUtils.h"
#include "fixtures/Drawings.h"
#include "fixtures/ShapedRuns.h"
#include "frame/BuiltInParameters.h"
#include "frame/Categories.h"
#include "railing/rail/ContinuousRail.h"
#include "railing/type/HandRailType.h"
#include "railing/type/NonContinuousRailStructure.h"
#include "railing/type/TopRailType.h"
#include "stairs/annotation/CutMarkType.h"
#include "stairs/drawing/StairsCutMarkInfoCache.h"
#include "stairs/multistory/MultistoryStairs.h"

namespace {

constexpr ElementId railsBelow{-2000128}, railsAbove{-2000132}, cutBalusters{-2000127}, topRailsBelow{-2000946},
    topRailsAbove{-2000950};

class RailingViewsTest : public ShapedRunsTest {
 protected:
  RailingViewsTest() { dropSupports(); }
  void addUShape() {
    const ElementId lower = addRun({0, 0, 0}, {9, 0, 0}).getId(), upper = addRun({9, 4, 5}, {0, 4, 5}).getId();
    edit([&] { StairsLanding::createAutomaticLanding(&document, lower, upper); });
  }
  void finish(bool withBars = true) {
    edit([&] {
      setRailingsTypeForStairs(&document, withBars ? BarRailingType(document).id : RailingsTypeChoice::byDefault,
                               false);
    });
    scope->commit();
    plan = &addPlan(document, stairs->getBaseLevelId());
  }
  template <class View, class... Arguments>
  View& addView(const Arguments&... arguments) {
    ElementId id;
    edit([&] { id = document.addElement(makeOwner<View>(&document, arguments...)); });
    return *document.get<View>(id);
  }
  BaseRailing& railing(int i) { return *document.all<BaseRailing>()[i]; }
  static int countBodies(const DBView& view, const Element& element) {
    const auto graphics = view.getGRep_Impl(element.getId());
    return graphics ? static_cast<int>(collectGeometries(*graphics).size()) : 0;
  }

  static std::vector<XYZ> findBreaks(const Drawing& drawing, ElementId below, ElementId above) {
    std::vector<XYZ> breaks;
    for (const Drawing::Line& lower : drawing.lines)
      for (const Drawing::Line& upper : drawing.lines)
        for (const XYZ& end : lower.curve->getEnds())
          if (lower.category == below && upper.category == above &&
              upper.curve->closestPoint(end, false).distance < 1e-6)
            breaks.push_back(end);
    return breaks;
  }
  // Both outlines of both rails change their style on the mark, and nowhere else.
  void expectBreaksOnTheMark(double cutHeight, ElementId below = railsBelow, ElementId above = railsAbove) {
    SCOPED_TRACE(cutHeight);
    setCutHeight(*plan, cutHeight);
    const Drawing drawing(*plan);
    const CurveLoop& mark =
        *stairs->getOrCreateCachedCutMarkInfo(*plan)->getCutMarkInfos().begin()->second.getPrimaryCutLine();
    const std::vector<XYZ> breaks = findBreaks(drawing, below, above);
    EXPECT_EQ(breaks.size(), 4u);
    for (const XYZ& end : breaks) {
      const XYZ point = atHeight(end, cutHeight);
      EXPECT_LT(StairsGRepUtils::findNearestCurveByPoint(mark, point)->closestPoint(point, true).distance, 0.03)
          << show(point);
    }
  }
  void expectAsKept(const Element& element, const std::string& name) {
    EXPECT_EQ(findDifference(Drawing(*plan->getGRep_Impl(element.getId())).describe(),
                             "tests/railing/drawing/expected/" + name + ".txt"),
              "");
  }

  DBViewPlan* plan = nullptr;
};

TEST_F(RailingViewsTest, PlansOfAUShapeBreakWithTheStairsAndChangeNothing) {
  addUShape();
  finish();
  for (const double cutHeight : {1.7, 3.2, 7.2}) expectBreaksOnTheMark(cutHeight);
  const std::string before = storedForm(document);
  expectAsKept(railing(0), "half-turn");
  plan->draw();
  EXPECT_EQ(storedForm(document), before);
}

// The rotation angle of the mark, and how high above the steps the balusters begin.
class BalustersAtAMark : public RailingViewsTest, public testing::WithParamInterface<std::pair<double, double>> {};

TEST_P(BalustersAtAMark, BalustersStandBeforeTheMark) {
  addUShape();
  const auto [angle, baseOffset] = GetParam();
  edit([&] { document.get<CutMarkType>(type().getCutMarkTypeId())->setRotationAngle(angle); });
  finish();
  edit([&] {
    auto* railings = document.get<BaseRailingAttr>(railing(0).getBaseRailingAttr()->getId());
    railings->getBalusterPattern()->getBalusterForWrite(0)->setBaseOffset(baseOffset);
  });
  for (const double cutHeight : {1.7, 3.2, 4.3, 4.7, 5.2, 5.7, 7.2, 8.9}) {
    setCutHeight(*plan, cutHeight);
    const CurveLoop& mark =
        *stairs->getOrCreateCachedCutMarkInfo(*plan)->getCutMarkInfos().begin()->second.getPrimaryCutLine();
    const auto [right, left] = StairsGRepUtils::getCurveLoopEndXYZs(mark);
    for (int i = 0; i < 2; ++i) {
      const auto graphics = plan->getGRep_Impl(railing(i).getId());
      const std::vector<PlacedGeometry> drawn = collectGeometries(*graphics);
      for (const Baluster& bar : balustersOf(railing(i))) {
        const bool isOnCutRun = bar.foot.x < 9 && (bar.foot.y < 2) == (right.y + left.y < 4);
        const bool isBefore = isOnCutRun ? vecCross2d(left - right, bar.foot - right) > 0 : cutHeight > 5;
        const auto isBar = [&](const PlacedGeometry& body) { return vecDist(body.placement.origin, bar.foot) < 1e-3; };
        EXPECT_EQ(std::ranges::any_of(drawn, isBar), isBefore) << show(bar.foot) << " cut at " << cutHeight;
      }
    }
  }
}
INSTANTIATE_TEST_SUITE_P(, BalustersAtAMark,
                         testing::Values(std::pair(25 * pi / 180, 0), std::pair(pi / 3, 0), std::pair(pi / 3, 1.5),
                                         std::pair(pi / 3, 2.7)));

TEST_F(RailingViewsTest, PlansOfASpiralBreakWithTheStairs) {
  addSpiral(5, 2);
  finish();
  for (const double cutHeight : {1.7, 3.2}) expectBreaksOnTheMark(cutHeight);
  expectAsKept(railing(1), "spiral");
}

TEST_F(RailingViewsTest, TopRailsBreakWithTheStairs) {
  addUShape();
  finish(false);
  for (const double cutHeight : {2.2, 7.2}) expectBreaksOnTheMark(cutHeight, topRailsBelow, topRailsAbove);
  expectAsKept(*document.getElement(railing(0).getTopRail()), "top-rail");
  EXPECT_GT(countBodies(addView<DBView3d>(), *document.getElement(railing(0).getTopRail())), 0);
}

TEST_F(RailingViewsTest, HandRailsBreakWithTheStairsAndASectionCutsEachRailOnce) {
  addRun({0, 0, 0}, {10, 0, 0});
  finish(false);
  edit([&] {
    auto& type = *document.get<BaseRailingAttr>(railing(0).getTypeId());
    HandRailType& handRail = *HandRailType::create(&document, {}, 2.5, {});
    handRail.setOffset(0.3);
    type.setPrimaryHandRailTypeId(handRail.getId());
    type.setPrimaryHandRailPosition(HandRailPosition::Left);
  });
  expectBreaksOnTheMark(2.2, ElementId(-2000947), ElementId(-2000951));
  const Drawing section(addView<DBViewSection>(XYZ(5.1, 0, 0), XYZ(1, 0, 0)));
  const auto count = [&](ElementId category) {
    return std::ranges::count(section.areas, category, &Drawing::Area::category);
  };
  EXPECT_EQ(count(topRailsBelow), 2);
  EXPECT_EQ(count(railsBelow), 0);
}

// It turns down and back beneath the rail.
TEST_F(RailingViewsTest, AnExtensionToAPostTakesTheSideOfItsEnd) {
  addRun({0, 0, 0}, {9, 0, 0});
  finish(false);
  edit([&] {
    ContinuousRailType& type = *railing(0).getContinuousRails()[0]->getTypeFW();
    type.setBeginningAttachment(RailExtensionStyle::Post);
    type.setEndAttachment(RailExtensionStyle::Post);
    type.setStartExtensionLength(2);
    type.setEndExtensionLength(2);
  });
  for (const double cutHeight : {1., 2.6, 4.2}) {
    SCOPED_TRACE(cutHeight);
    setCutHeight(*plan, cutHeight);
    int numTurnedBack = 0;
    for (const Drawing::Line& line : Drawing(*plan).lines)
      if (const XYZ middle = line.curve->evaluate(0.5, true); middle.x < 0 || middle.x > 9) {
        numTurnedBack += std::abs(middle.z - (middle.x < 0 ? 2 : 6.5)) < 1e-3;
        if (line.category == topRailsBelow || line.category == topRailsAbove)
          EXPECT_EQ(line.category, middle.x < 0 ? topRailsBelow : topRailsAbove) << show(middle);
      }
    EXPECT_GE(numTurnedBack, 8);
  }
}

TEST_F(RailingViewsTest, TopRailsOfASpiralBreakWithTheStairs) {
  addSpiral(5, 2);
  finish(false);
  expectBreaksOnTheMark(2.2, topRailsBelow, topRailsAbove);
}

TEST_F(FreeRailingTest, APlanShowsATopRailBelowItsCutPlane) {
  add(polyline({{0, 0, 10}, {6, 0, 10}, {6, 4, 10}}));
  transaction.commit();
  DBViewPlan& plan = addPlan(document, level);
  const double width = 2. / 12;
  EXPECT_NEAR(Drawing(plan).lengthOf({topRailsBelow}), 2 * (10 + width), 1e-6);
  EXPECT_NEAR(Drawing(plan).areaOf(topRailsBelow), 10 * width, 1e-6);
  setCutHeight(plan, 2);
  EXPECT_EQ(Drawing(plan).lengthOf({topRailsBelow}), 0);
}

// Else its balusters would show through.
TEST_F(FreeRailingTest, APlanFillsARailRoundABendOnASlope) {
  OwnerArr<CurveLoop> outline;
  outline.append(owned(closedPolyline({{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}})));
  RoofBase& roof = *CeilingAndFloor::create<RoofBase>(&document, level, outline, 1);
  roof.setSlope({0.05, 0, 0}, {});
  CurveLoop path = polyline({{1, 2, 10}, {6, 2, 10}});
  path.append(levelArc({6, 5, 10}, 3, -pi / 2, pi / 2));
  add(path).setHostId(roof.getId());
  regenerate();
  transaction.commit();
  const double width = 2. / 12;
  EXPECT_NEAR(Drawing(addPlan(document, level)).areaOf(topRailsBelow), (5 + 3 * pi) * width, 1e-3);
}

TEST_F(RailingViewsTest, APlanShowsTheBalustersBelowItsCutAndFromAboveAll) {
  addRun({0, 0, 0}, {19, 0, 0});
  finish();
  const int all = static_cast<int>(balustersOf(railing(0)).size()), railFaces = 1;
  EXPECT_NEAR(countBodies(*plan, railing(0)) - railFaces, all / 3, 2);

  const DBViewPlan& upstairs = addPlan(document, stairs->getTopLevelId());
  EXPECT_EQ(countBodies(upstairs, railing(0)) - railFaces, all);
  const Drawing whole(upstairs);
  EXPECT_NEAR(whole.lengthOf({railsBelow}), 4 * 19, 1);
  EXPECT_EQ(whole.lengthOf({railsAbove}), 0);
  EXPECT_EQ(countBodies(addPlan(document, stairs->getBaseLevelId(), DBViewKind::CeilingPlan), railing(0)), 0);

  // Also those that begin above the top of the stairs, where the type has no rail.
  edit([&] {
    auto& type = *document.get<BaseRailingAttr>(railing(0).getTypeId());
    type.setRails({}, {}, {}, {}, {});
    type.getBalusterPattern()->getBalusterForWrite(0)->setBaseOffset(1);
  });
  EXPECT_EQ(countBodies(upstairs, railing(0)), all);
}

TEST_F(RailingViewsTest, SectionsAndBoxesCutRailsAndBalusters) {
  addRun({0, 0, 0}, {10, 0, 0});
  finish();
  const std::vector<Baluster> balusters = balustersOf(railing(0));
  const auto behind =
      std::ranges::count_if(balusters, [&](const Baluster& b) { return b.foot.x >= balusters[7].foot.x; });
  const auto& section = addView<DBViewSection>(balusters[7].foot, XYZ(1, 0, 0));
  EXPECT_EQ(countBodies(section, railing(0)), behind + 1);
  std::map<ElementId, double> cutAreas;
  for (const Drawing::Area& area : Drawing(*section.getGRep_Impl(railing(0).getId())).areas)
    cutAreas[area.category] += areaOf(*area.face, {1, 0, 0});
  EXPECT_NEAR(cutAreas[railsBelow], BarRailingType::railArea * std::hypot(1, 0.5), 1e-6);
  EXPECT_NEAR(cutAreas[cutBalusters], 0.06 * (balusters[7].top - balusters[7].foot.z), 1e-6);

  auto& view = addView<DBView3d>();
  EXPECT_EQ(countBodies(view, railing(0)), std::ssize(balusters) + 1);
  edit([&] { view.setSectionBox({{20, -5, 0}, {30, 5, 20}}); });
  EXPECT_EQ(countBodies(view, railing(0)), 0);
}

TEST_F(RailingViewsTest, ASectionCutsEveryStorey) {
  addRun({0, 0, 0}, {19, 0, 0});
  edit([&] { stairs->setMultistoryUpToLevelId(document.addElement(makeOwner<Level>(&document, 20.))); });
  finish();
  int cutRails = 0;
  for (const Drawing::Area& area : Drawing(addView<DBViewSection>(XYZ(5.1, 0, 0), XYZ(1, 0, 0))).areas)
    cutRails += area.category == railsBelow;
  EXPECT_EQ(cutRails, 4);

  // Beyond the mark of the upper storey one looks down on the lower one.
  const Drawing upstairs(addPlan(document, stairs->getTopLevelId()));
  EXPECT_NEAR(upstairs.lengthOf({railsBelow}), 4 * 19, 2);
  EXPECT_EQ(upstairs.lengthOf({railsAbove}), 0);
}

TEST_F(RailingViewsTest, OnAMiddleStoreyNoBalustersHangAboveTheCut) {
  addRun({0, 0, 0}, {19, 0, 0});
  finish();
  edit([&] {
    MultistoryStairs::create(stairs)->connectLevels({document.addElement(makeOwner<Level>(&document, 20.))});
  });
  const DBViewPlan& middle = addPlan(document, stairs->getTopLevelId());
  const int ofStoreyBelow = static_cast<int>(balustersOf(railing(0)).size()), railFaces = 1;
  EXPECT_EQ(countBodies(middle, railing(0)), countBodies(*plan, railing(0)) + ofStoreyBelow + railFaces);
  EXPECT_NEAR(Drawing(middle).lengthOf({railsBelow}), 4 * 19, 2);
}

TEST_F(RailingViewsTest, OnAnUpperStoreyNothingOfARailCrossesTheGapOfADoubleMark) {
  addRun({0, 0, 0}, {19, 0, 0});
  finish(false);
  edit([&] {
    MultistoryStairs::create(stairs)->connectLevels({document.addElement(makeOwner<Level>(&document, 20.))});
    document.get<CutMarkType>(type().getCutMarkTypeId())->setCutLineType(CutLineType::DoubleLine);
  });
  const DBViewPlan& middle = addPlan(document, stairs->getTopLevelId());
  const StairsCutMarkInfo& mark = stairs->getOrCreateCachedCutMarkInfo(middle)->getCutMarkInfos().begin()->second;
  for (const ContinuousRail* rail : railing(0).getContinuousRails()) {
    const auto graphics = middle.getGRep_Impl(rail->getId());
    const double side = graphics->getBBox().getMin().y;
    const auto passes = [&](const CurveLoop* line) {
      const GLine across({0, side, line->first()->getEnd(0).z}, {19, side, line->first()->getEnd(0).z});
      return intersectCurves(across, *line->first(), false, false).points.at(0).x;
    };
    const double inGap = (passes(mark.getPrimaryCutLine()) + passes(mark.getSecondaryCutLine())) / 2;
    for (const PlacedGeometry& part : collectGeometries(*graphics)) {
      const Outline box = part.geometry->computeOwnOutline(part.placement);
      EXPECT_FALSE(box.getMin().x < inGap && box.getMax().x > inGap) << show(box.getMin()) << show(box.getMax());
    }
  }
}

// With plain rails and bars, or with top rails.
class RailingStoreysTest : public RailingViewsTest, public testing::WithParamInterface<bool> {
 protected:
  // The storeys of which a plan shows something of the railing or its rails, lowest first.
  std::string storeysIn(const DBView& view, const BaseRailing& railing) {
    std::set<int> storeys;
    const auto collect = [&](ElementId id) {
      const auto graphics = view.getGRep_Impl(id);
      if (!graphics) return;
      constexpr double lowestRail = 3.3, storey = 10;
      for (const Drawing::Line& line : Drawing(*graphics).lines)
        storeys.insert(static_cast<int>(std::floor((line.curve->evaluate(0.5, true).z - lowestRail) / storey)));
      visitPlacedNodes(*graphics, [&](const GNode& node, const Trf& placement) {
        const auto* body = as<Geometry>(&node);
        const Outline box = body ? body->computeOwnOutline(placement) : Outline();
        if (!box.isEmpty()) storeys.insert(static_cast<int>(std::floor((box.getMin().z + 0.01) / storey)));
        return node.getVisibleType() == VisibleType::Shown;
      });
    };
    collect(railing.getId());
    for (const ContinuousRail* rail : railing.getContinuousRails()) collect(rail->getId());
    std::string text;
    for (const int each : storeys) text += std::to_string(each);
    return text;
  }
};
INSTANTIATE_TEST_SUITE_P(, RailingStoreysTest, testing::Bool());

// Before the mark one sees the storey of the plan, beyond it the one beneath.
TEST_P(RailingStoreysTest, APlanShowsARailingWhereItStands) {
  addRun({0, 0, 0}, {19, 0, 0});
  finish(GetParam());
  Arr<ElementId> levels{stairs->getBaseLevelId(), stairs->getTopLevelId()};
  edit([&] {
    for (const double elevation : {20., 30.})
      levels.append(document.addElement(makeOwner<Level>(&document, elevation)));
    MultistoryStairs::create(stairs)->connectLevels({levels[2], levels[3]});
  });
  std::vector<const DBViewPlan*> plans;
  for (const ElementId level : levels) plans.push_back(&addPlan(document, level));

  const struct {
    std::vector<int> standsOn;
    std::vector<std::string> shown;  // by plan
  } cases[] = {{{0, 1, 2}, {"0", "01", "12", "2"}},
               {{0}, {"0", "0", "", ""}},
               {{1}, {"", "1", "1", ""}},
               {{2}, {"", "", "2", "2"}},
               {{0, 2}, {"0", "0", "2", "2"}}};
  for (const auto& c : cases) {
    ElementIdSet ids;
    for (const int storey : c.standsOn) ids.insert(levels[storey]);
    edit([&] { railing(0).setMultistoryStairsPlacementLevels(ids); });
    for (int i = 0; i < std::ssize(plans); ++i)
      EXPECT_EQ(storeysIn(*plans[i], railing(0)), c.shown[i])
          << "stands on " << testing::PrintToString(c.standsOn) << ", plan " << i;
  }
}

TEST_P(RailingStoreysTest, APlanCutOnAFloorShowsWhatStandsBeneath) {
  addRun({0, 0, 0}, {19, 0, 0});
  finish(GetParam());
  edit([&] {
    MultistoryStairs::create(stairs)->connectLevels({document.addElement(makeOwner<Level>(&document, 20.))});
  });
  setCutHeight(*plan, 10);
  EXPECT_EQ(storeysIn(*plan, railing(0)), "0");
  EXPECT_NEAR(Drawing(*plan).areaOf(StairsCategory::treadsAndRisers), 19 * 3, 1e-6);
}

TEST_F(RailingViewsTest, TheUpperPieceOfASplitRailingIsSeenOverhead) {
  addRun({0, 0, 0}, {19, 0, 0});
  finish();
  setCutHeight(*plan, 2.2);
  const double overhead = Drawing(*plan).lengthOf({railsAbove});
  edit([&] {
    const double side = railing(0).getPathLoop(false, true)->first()->getEnd(0).y;
    ASSERT_EQ(splitElement(railing(0), {{14, side, 10}}), ErrCode::ok);
  });
  ASSERT_EQ(document.all<BaseRailing>().size(), 3u);
  const double newEnds = 2 * 0.2;
  EXPECT_NEAR(Drawing(*plan).lengthOf({railsAbove}), overhead + newEnds, 1e-6);
}

TEST_F(RailingViewsTest, ARaisedRailShowsWithItsStairsBelowTheCut) {
  addRun({0, 0, 0}, {19, 0, 0});
  finish();
  setCutHeight(*plan, 10.1);
  const double whole = Drawing(*plan).lengthOf({railsBelow});
  EXPECT_GT(whole, 4 * 19);
  edit([&] {
    railing(0).setRailCurveOverride(railing(0).getOverrideCurveElemId(0), RailingHeightCorrectionOption::Custom,
                                    RailingSlopeOption::ByHost, 1);
  });
  EXPECT_NEAR(Drawing(*plan).lengthOf({railsBelow}), whole, 1e-6);
}

TEST_F(RailingViewsTest, ARailOnALandingIsOverheadUpToItsHeight) {
  addUShape();
  finish(false);
  BaseRailing* railing = nullptr;
  edit([&] {
    const CurveLoop path = polyline({{11, 0, 0}, {11, 4, 0}});
    railing = BaseRailing::create(&document, &path, defaultRailingType(document), stairs->getBaseLevelId());
    railing->setHostId(stairs->getId());
  });
  for (const auto& [cutHeight, isOverhead] : {std::pair(4.5, true), {5, true}, {5.3, false}}) {
    setCutHeight(*plan, cutHeight);
    const Drawing drawing(*plan->getGRep_Impl(railing->getTopRail()));
    EXPECT_GT(drawing.lengthOf({isOverhead ? topRailsAbove : topRailsBelow}), 8) << cutHeight;
    EXPECT_EQ(drawing.lengthOf({isOverhead ? topRailsBelow : topRailsAbove}), 0) << cutHeight;
  }
}

// Drawn by hand beside a stairs or round its opening.
struct RailingOnFloor {
  double well;  // between the flights of a U shape; 0 for a single flight
  std::vector<XYZ> path;
};
class RailingsOnFloors : public RailingViewsTest, public testing::WithParamInterface<RailingOnFloor> {};

TEST_P(RailingsOnFloors, LieWhollyBelowOrAboveTheCut) {
  const auto& [well, points] = GetParam();
  const ElementId lower = addRun({0, 0, 0}, {well > 0 ? 9. : 19., 0, 0}).getId();
  if (well > 0) {
    const ElementId upper = addRun({9, 3 + well, 5}, {0, 3 + well, 5}).getId();
    edit([&] { StairsLanding::createAutomaticLanding(&document, lower, upper); });
  }
  scope->commit();
  plan = &addPlan(document, stairs->getBaseLevelId());
  edit([&] {
    const CurveLoop path = polyline(points);
    for (const ElementId typeId : {BarRailingType(document).id, defaultRailingType(document)})
      BaseRailing::create(&document, &path, typeId, stairs->getBaseLevelId())->setHostId(stairs->getId());
  });
  const std::vector<Baluster> bars = balustersOf(railing(0));
  for (const double cutHeight : {1.7, 3.2, 4.7, 5.7, 7.2, 9.}) {
    SCOPED_TRACE(cutHeight);
    setCutHeight(*plan, cutHeight);
    const auto graphics = plan->getGRep_Impl(railing(0).getId());
    const std::vector<PlacedGeometry> drawn = collectGeometries(*graphics);
    int numOnFloors = 0;
    for (const Baluster& bar : bars) {
      if (bar.foot.z > 0.01 && bar.foot.z < 9.99) continue;
      ++numOnFloors;
      const auto isBar = [&](const PlacedGeometry& body) { return vecDist(body.placement.origin, bar.foot) < 1e-3; };
      EXPECT_EQ(std::ranges::any_of(drawn, isBar), bar.foot.z < 1) << show(bar.foot);
    }
    EXPECT_GE(numOnFloors, 15);
    const auto expectOnItsSide = [&](const Element& element, double height, ElementId below, ElementId above) {
      for (const Drawing::Line& line : Drawing(*plan->getGRep_Impl(element.getId())).lines)
        if (const double foot = line.curve->evaluate(0.5, true).z - height; foot < 0.01 || foot > 9.99)
          EXPECT_EQ(line.category, foot < 1 ? below : above) << show(line.curve->evaluate(0.5, true));
    };
    expectOnItsSide(railing(0), BarRailingType::railHeight, railsBelow, railsAbove);
    const Element& topRail = *document.getElement(railing(1).getTopRail());
    double height = 0;
    as<ContinuousRail>(&topRail)->getHeight(&height);
    expectOnItsSide(topRail, height, topRailsBelow, topRailsAbove);
  }
}
INSTANTIATE_TEST_SUITE_P(
    , RailingsOnFloors,
    testing::Values(RailingOnFloor{3, {{0, 8.3, 0}, {9, 8.3, 0}}}, RailingOnFloor{0, {{0, 1.6, 0}, {19, 1.6, 0}}},
                    RailingOnFloor{0, {{2, 1.4, 0}, {19.5, 1.4, 0}, {19.5, 3, 0}, {-1, 3, 0}, {-1, -1.4, 0}}},
                    RailingOnFloor{0, {{2, 1.4, 0}, {19.5, 1.4, 0}, {19.5, -1.6, 0}, {-1, -1.6, 0}}},
                    RailingOnFloor{
                        0.6, {{2, 1.4, 0}, {9.2, 1.4, 0}, {9.2, 2.2, 0}, {-1, 2.2, 0}, {-1, -1.4, 0}, {8, -1.4, 0}}}));

// Each edge changes its style once, near the cut height.
class RailSidesTest : public RailingViewsTest {
 protected:
  void expectEachRailBrokenOnce(double cutHeight) {
    setCutHeight(*plan, cutHeight);
    for (const BaseRailing* railing : document.all<BaseRailing>())
      for (const ContinuousRail* rail : railing->getContinuousRails()) {
        SCOPED_TRACE(testing::Message() << "cut at " << cutHeight << ", rail " << rail->getId().asInteger64());
        double height = 0, below = 0, above = 0;
        rail->getHeight(&height);
        for (const Drawing::Line& line : Drawing(*plan->getGRep_Impl(rail->getId())).lines) {
          const bool isAbove = line.category == topRailsAbove || line.category == ElementId(-2000951);
          const auto [low, high] = std::minmax({line.curve->getEnd(0).z, line.curve->getEnd(1).z});
          constexpr double acrossTheRun = 1.5;  // by which a mark rises from side to side, and a rail at a corner
          if (isAbove)
            EXPECT_GT(low, cutHeight + height - acrossTheRun);
          else
            EXPECT_LT(high, cutHeight + height + acrossTheRun);
          (isAbove ? above : below) += line.curve->approxLength();
        }
        EXPECT_GT(below, 1);
        EXPECT_GT(above, 1);
      }
  }
};

TEST_F(RailSidesTest, OnTheTurnOfASpiralThatIsCut) {
  addSpiral(2.5, 10.5);
  finish(false);
  for (const double cutHeight : {2.25, 4., 5., 8.75}) expectEachRailBrokenOnce(cutHeight);
}

TEST_F(RailSidesTest, AlsoWhereTheMarkMissesARailInAWell) {
  const ElementId lower = addRun({0, 0, 0}, {8, 0, 0}).getId(), upper = addRun({9, 3.5, 4.5}, {1, 3.5, 4.5}).getId();
  edit([&] { StairsLanding::createAutomaticLanding(&document, lower, upper); });
  edit([&] { addRailProfile(document, "rail", 0.15); });
  finish(false);
  edit([&] {
    auto& type = *document.get<BaseRailingAttr>(railing(0).getTypeId());
    const ContinuousRailType::Values values{.transitionType = RailTransitionOption::None, .handClearance = 0.175};
    type.setPrimaryHandRailTypeId(HandRailType::create(&document, values, 2.5, {})->getId());
    type.setPrimaryHandRailPosition(HandRailPosition::LeftAndRight);
  });
  for (const CutLineType::Enum lines : {CutLineType::SingleLine, CutLineType::DoubleLine}) {
    edit([&] { document.get<CutMarkType>(type().getCutMarkTypeId())->setCutLineType(lines); });
    for (const double offset : {0., -0.2}) {
      edit([&] {
        for (BaseRailing* railing : document.all<BaseRailing>())
          railing->setParameterValue(ElementId(RailingParameter::placementOffset), DoubleParameterValue(offset));
      });
      for (const double cutHeight : {2.3, 4.7, 5.3, 6.3}) expectEachRailBrokenOnce(cutHeight);
    }
  }
}

// At the head of the well the mark passes one edge of a hand rail there and back. That goes on round the platform at
// the top and down the other side, below the mark again.
TEST_F(RailSidesTest, AlsoWhereARailComesBackBelowTheMark) {
  edit([&] {
    type().setLeftSupportStyle(StairsSupportStyle::Stringer);
    type().setRightSupportStyle(StairsSupportStyle::Stringer);
  });
  const ElementId lower = addRun({0, 0, 0}, {9, 0, 0}).getId(), upper = addRun({9, 3, 5}, {0, 3, 5}).getId();
  edit([&] {
    StairsLanding::createAutomaticLanding(&document, lower, upper);
    const CurveLoop platform = closedPolyline({{0, 4.5, 0}, {-4, 4.5, 0}, {-4, 1.5, 0}, {0, 1.5, 0}});
    StairsLanding::createSketchedLanding(&document, stairs->getId(), &platform, 10);
  });
  finish(false);
  edit([&] {
    auto& type = *document.get<BaseRailingAttr>(railing(0).getTypeId());
    const ContinuousRailType::Values values{.filletRadius = 0.16,
                                            .profileId = addRailProfile(document, "rail", 0.13),
                                            .defaultJoinType = RailTypeDefaultJoinOption::Fillet,
                                            .handClearance = 0.16};
    type.setPrimaryHandRailTypeId(HandRailType::create(&document, values, 2.8, {})->getId());
    type.setPrimaryHandRailPosition(HandRailPosition::LeftAndRight);
  });
  // Only short ones lie aslant, along the mark and at corners.
  for (double cutHeight = 4; cutHeight < 6; cutHeight += 0.1) {
    setCutHeight(*plan, cutHeight);
    for (const ContinuousRail* rail : railing(0).getContinuousRails())
      for (const Drawing::Line& line : Drawing(*plan->getGRep_Impl(rail->getId())).lines) {
        const XYZ along = line.curve->getEnd(1) - line.curve->getEnd(0);
        EXPECT_TRUE(vecLength2d(along) < 1 || std::min(std::abs(along.x), std::abs(along.y)) < 1e-6)
            << "cut at " << cutHeight << ", from " << show(line.curve->getEnd(0));
      }
  }
}

// The mark ends at the corner, and only the outer edge of the rail passes its end.
TEST_F(RailSidesTest, SquareAcrossARoundedCorner) {
  const ElementId lower = addRun({0, 0, 0}, {8, 0, 0}).getId(),
                  upper = addRun({9.5, 1.5, 4.5}, {9.5, 9.5, 4.5}).getId();
  edit([&] { StairsLanding::createAutomaticLanding(&document, lower, upper); });
  finish(false);
  edit([&] {
    auto& topRail = *document.all<TopRailType>()[0];
    topRail.setDefaultContinuousRailJoinType(RailTypeDefaultJoinOption::Fillet);
    topRail.setFilletRadius(0.33);
  });
  setCutHeight(*plan, 5);
  constexpr double width = 1. / 6;
  const std::vector<XYZ> breaks =
      findBreaks(Drawing(*plan->getGRep_Impl(railing(1).getTopRail())), topRailsBelow, topRailsAbove);
  ASSERT_FALSE(breaks.empty());
  EXPECT_LT(vecDist(breaks[0], {8, 1.5, breaks[0].z}), width);
  EXPECT_NEAR(vecDist(breaks.front(), breaks.back()), width, 1e-4);
}

TEST_F(RailSidesTest, AlsoAtAJointWithinTheZigzagOfTheMark) {
  const ElementId lower = addRun({0, 0, 0}, {8, 0, 0}).getId(),
                  upper = addRun({9.5, 1.5, 4.5}, {9.5, 9.5, 4.5}).getId();
  edit([&] { StairsLanding::createAutomaticLanding(&document, lower, upper); });
  scope->commit();
  plan = &addPlan(document, stairs->getBaseLevelId());
  edit([&] {
    const CurveLoop path = polyline({{1.75, 0.25, 0}, {5.25, 0, 0}, {8.5, 0, 0}, {8.5, 4.25, 0}, {8.75, 6.25, 0}});
    BaseRailing::create(&document, &path, defaultRailingType(document), stairs->getBaseLevelId())
        ->setHostId(stairs->getId());
  });
  for (const double cutHeight : {2.7, 3.4, 4., 6.}) expectEachRailBrokenOnce(cutHeight);
}

TEST_F(RailingViewsTest, APlanFillsEachPlainRailOnce) {
  addRun({0, 0, 0}, {10, 0, 0});
  finish();
  edit([&] {
    auto& type = *document.get<BaseRailingAttr>(railing(0).getTypeId());
    type.getRailStructure()->addNonContinuousRail("lower", 1.5, 0)->setProfileId(type.getRailProfileId(0));
  });
  for (const double cutHeight : {9., 2.}) {
    setCutHeight(*plan, cutHeight);
    EXPECT_EQ(Drawing(*plan->getGRep_Impl(railing(0).getId())).areas.size(), 2u) << "cut at " << cutHeight;
  }
  hideCategories(*plan, {railsBelow, railsAbove});
  EXPECT_EQ(Drawing(*plan).areaOf(railsBelow) + Drawing(*plan).areaOf(TypeKinds::railing.category), 0);
}

// Also where the mark cuts one edge of a rail before a corner, and the other edge behind it.
TEST_F(RailingViewsTest, APlanFillsPlainRailsUpToTheMark) {
  addWinder(14, 2, true);
  finish();
  constexpr double width = 0.2;
  for (double cutHeight = 1.2; cutHeight < 6; cutHeight += 0.2) {
    setCutHeight(*plan, cutHeight);
    for (const BaseRailing* railing : document.all<BaseRailing>()) {
      const Drawing drawing(*plan->getGRep_Impl(railing->getId()));
      EXPECT_NEAR(drawing.areaOf(railsBelow), drawing.lengthOf({railsBelow}) / 2 * width, 0.1)
          << "cut at " << cutHeight;
    }
  }
}

// All of a rail is drawn but for what lies between the lines of a double mark.
TEST_F(RailingViewsTest, RailsOfAnyCourseBreakOnTheMark) {
  addRun({0, 0, 0}, {19, 0, 0});
  finish(false);
  setCutHeight(*plan, 3.7);
  edit([&] { document.deleteElementsAndChildren(stairs->getAssociatedRailings()); });

  constexpr double atMark = 6.4663;  // where the middle of a rail at y = -1 passes its first line
  const struct {
    const char* name;
    std::vector<XYZ> path;
    int numGaps;
    int levelPiece = -1;
  } cases[] = {
      {"uphill", {{2, -1, 0}, {17, -1, 0}}, 1},
      {"downhill", {{17, -1, 0}, {2, -1, 0}}, 1},
      {"level at the mark", {{2, -1, 0}, {6, -1, 0}, {11, -1, 0}, {17, -1, 0}}, 1, 1},
      {"downhill and level there", {{17, -1, 0}, {11, -1, 0}, {6, -1, 0}, {2, -1, 0}}, 1, 1},
      {"there and back", {{2, -1, 0}, {17, -1, 0}, {17, 1, 0}, {2, 1, 0}}, 2},
      {"back and there", {{17, -1, 0}, {2, -1, 0}, {2, 1, 0}, {17, 1, 0}}, 2},
      {"with bends between two lines", {{2, -1, 0}, {6.6, -1, 0}, {6.8, -1.1, 0}, {7, -1, 0}, {17, -1, 0}}, 1},
      {"only one edge reaches the mark", {{2, -1, 0}, {atMark, -1, 0}}, 0},
  };
  for (const auto& c : cases) {
    BaseRailing* railing = nullptr;
    edit([&] {
      const CurveLoop path = polyline(c.path);
      railing = BaseRailing::create(&document, &path, defaultRailingType(document), stairs->getBaseLevelId());
      railing->setHostId(stairs->getId());
    });
    if (c.levelPiece >= 0)
      edit([&] {
        const ElementId piece = railing->getSketch()->getAllElements()[c.levelPiece];
        railing->setRailCurveOverride(piece, RailingHeightCorrectionOption::ByType, RailingSlopeOption::Flat, 0);
      });
    double length = 0;  // along the run, as all that follows
    for (std::size_t i = 1; i < c.path.size(); ++i) length += std::abs(c.path[i].x - c.path[i - 1].x);

    for (const CutLineType::Enum lines : {CutLineType::SingleLine, CutLineType::DoubleLine}) {
      SCOPED_TRACE(testing::Message() << c.name << ", lines: " << lines + 1);
      edit([&] { document.get<CutMarkType>(type().getCutMarkTypeId())->setCutLineType(lines); });
      const StairsCutMarkInfo& mark = stairs->getOrCreateCachedCutMarkInfo(*plan)->getCutMarkInfos().begin()->second;
      const CurveLoop *first = mark.getPrimaryCutLine(), *last = mark.getSecondaryCutLine();
      const double gap = last ? last->first()->getEnd(0).x - first->first()->getEnd(0).x : 0;
      constexpr double slant = 0.08;  // of the mark over the width of a rail
      double drawn = 0;
      for (const auto& [category, curve] : Drawing(*plan->getGRep_Impl(railing->getTopRail())).lines) {
        const XYZ way = curve->getEnd(1) - curve->getEnd(0);
        if (std::abs(way.x) < std::abs(way.y)) continue;  // across the rail
        drawn += std::abs(way.x);
        const CurveLoop& line = category == topRailsAbove && last ? *last : *first;
        for (const XYZ& end : curve->getEnds()) {
          const XYZ point = atHeight(end, line.first()->getEnd(0).z);
          const double beyond =
              point.x - StairsGRepUtils::findNearestCurveByPoint(line, point)->closestPoint(point, true).point.x;
          EXPECT_LT(category == topRailsAbove ? -beyond : beyond, slant) << show(end);
        }
      }
      EXPECT_NEAR(drawn, 2 * (length - c.numGaps * gap), slant);
    }
    edit([&] { document.deleteElementAndChildren(railing->getId()); });
  }
}

}  // namespace
