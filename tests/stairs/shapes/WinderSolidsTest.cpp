/*
 * Checks the solids of winder stair runs: the line groups, the underside slab, the cast body, the
 * stringers and the extrusion of a loop that lies on a sloping plane. Most tests lay out a run
 * with addWinder, then measure the resulting geometry with vertical rays, volumes or top areas.
 * Document changes go through edit, and the geometry is read once it returns. Type settings are
 * made before the run is added, and several loops delete their run so that the next one stands
 * alone.
 */
#include "Orbisk/Geometry.h"
#include "Orbisk/Plane.h"
#include "Orbisk/SurfaceArea.h"
#include "Tarvek/ParameterValue.h"
#include "fixtures/House.h"
#include "fixtures/ShapedRuns.h"
#include "fixtures/Solids.h"
#include "frame/BuiltInParameters.h"
#include "layout/winder/WinderLineGroups.h"
#include "stairs/component/RiserMeetings.h"
#include "stairs/run/StairsRunType.h"
#include "stairs/run/winder/StairsWinderRunCell.h"
#include "stairs/support/StairsSupport.h"
#include "stairs/support/StairsSupportCell.h"
#include "sweep/tread/TabsAndNotches.h"

namespace {

class WinderSolidsTest : public ShapedRunsTest {
 protected:
  // Moves the stairs to a cast-in-place type, after setting that type's limits. If several types
  // match, the stairs end up with the last one; if none does, they silently keep their own. A test
  // that wants a run width other than 3 must set it after this call, which would overwrite it.
  void cast() {
    for (StairsType* other : document.all<StairsType>())
      if (other->getConstructionMethod() == StairsConstructionMethod::CastInPlace)
        edit([&] {
          other->setMaxRiserHeight(0.5);
          other->setMinTreadDepth(1);
          other->setMinRunWidth(3);
          stairs->changeTypeId(other->getId());
        });
  }
  // Shoots a ray upwards from z = -20 and turns the distance to the first hit into an elevation: a
  // hit after 23.5 means 3.5. The solid must therefore lie above -20. A miss gives 1e9, which is
  // far enough off to fail the comparisons made with it.
  static double undersideAt(const Geometry& solid, const XYZ& point) {
    const auto hit = solid.getSolidBody().getShape()->firstHit(atHeight(point, -20), zAxis, 1e-7);
    return hit ? hit->second - 20 : 1e9;
  }
  // The id of each path curve serves as the tag of its support, so the result follows the order of
  // the path and neighbouring entries can be compared end to end. Side 0 is the left one, side 1
  // the right one.
  std::vector<const StairsSupport*> supportsOn(const StairsRun& run, int side) const {
    std::vector<const StairsSupport*> supports;
    for (const auto& curve : run.getAllSupportPathCurveLoops()[side]->getCurveArray())
      supports.push_back(run.getSupportFromTag(static_cast<int>(curve->getId())));
    return supports;
  }
};

TEST_F(WinderSolidsTest, GroupsShareTheirEndLinesAndKeepTheirEdgesOutsideTheRun) {
  const StairsRun& run = addWinder(20, 3, true);
  for (const bool risersOnly : {false, true}) {
    Arr<WinderLineInfoGroup> groups;
    ASSERT_EQ(buildWinderLineGroups(run.getCompatibleCrvInfo(), 1, 0.5, risersOnly, groups), ErrCode::ok);
    // Twenty risers have 19 gaps between them, so there is one group for each gap if only risers
    // count. Otherwise the number has to differ.
    EXPECT_EQ(groups.count() == 19, risersOnly);
    double height = 1;
    for (const WinderLineInfoGroup& group : groups) {
      // The exchange returns the last height of the previous group while storing that of this one,
      // so each group has to start where the one before it ended. The first has to start at the
      // base height of 1.
      EXPECT_EQ(group.lines.front().height, std::exchange(height, group.lines.back().height));
      for (int side : {0, 1}) {
        ASSERT_EQ(group.points[side].size(), group.lines.size());
        for (int i = 0; i < group.lines.count(); ++i) {
          EXPECT_NEAR(pntLineDist(group.points[side][i], group.lines[i].line), 0, 1e-9);
          // A parameter further than 0.5 from the middle lies outside 0 to 1, beyond either end of
          // the line: 1.2 is 0.7 away and passes, 0.9 is only 0.4 away and fails.
          EXPECT_GT(std::abs(group.lines[i].line.invertPoint(group.points[side][i]) - 0.5), 0.5);
        }
      }
    }
    // The base of 1 plus 19 steps of 0.5.
    EXPECT_EQ(height, 10.5);
  }
}

// As a damaged document may have it.
TEST_F(WinderSolidsTest, WithoutARiserThereAreNoGroups) {
  // Two kinds of damage: a riser that is still listed but has lost its curve, and an order that
  // names index 1000 in a run of 20 risers. Both must end in an error code.
  for (const bool isListed : {false, true}) {
    StairsRunLayoutInfo layout = addWinder(20, 3, true).getCompatibleCrvInfo();
    if (isListed)
      layout.getRisersFW()[4].curveElems.getCurveFactory().relinquishCurveByIdx(0);
    else
      layout.getRiserOrderFW()[4] = 1000;
    Arr<WinderLineInfoGroup> groups;
    EXPECT_NE(buildWinderLineGroups(layout, 1, 0.5, false, groups), ErrCode::ok) << isListed;
  }
}

TEST_F(WinderSolidsTest, TheUndersideLiesEquallyDeepUnderEachRiserAndGoesOnToItsNeighbours) {
  dropSupports();
  for (const int numLegs : {2, 3}) {
    const StairsRun& run = addWinder(6 * numLegs + 1, numLegs, numLegs == 2);
    const auto risers = riserEndsOf(run);
    for (const bool risersOnly : {false, true}) {
      LocalGeomGenerator names;
      auto slab = makeOwner<Geometry>();
      slab->setGeomGenerator(&names);
      // The lower limit lies under the foot of the run, so the slab must reach down to exactly -3.
      const double below = -3, above = run.getTopElevation();
      ASSERT_EQ(run.generateWinderUnderside(slab, &below, &above, {}, risersOnly, {}), ErrCode::ok);
      EXPECT_EQ(slab->numSolids(), 1);
      EXPECT_NEAR(slab->computeBBox()->getMin().z, below, 1e-6);
      // Vertical distance from the height of a riser down to the underside, taken at the middle of
      // the riser.
      const auto depthAt = [&](std::size_t i) {
        return run.getHeightAtRiserNew(static_cast<int>(i)) - undersideAt(*slab, (risers[i][0] + risers[i][1]) / 2);
      };
      // The depth spans the riser's own height as well as the slab. It exceeds their sum because
      // it is measured vertically through a slab that slopes.
      EXPECT_GT(depthAt(0), 0.5 + run.getStairsRunType()->getStructuralDepth());
      for (std::size_t i = 1; i < risers.size(); ++i) EXPECT_NEAR(depthAt(i), depthAt(0), 1e-6) << i;
    }
  }
}

TEST_F(WinderSolidsTest, ACastWinderIsOneBodyThatFlowsIntoItsLanding) {
  cast();
  StairsRun& run = addWinder(13, 2, true);
  const StairsRun& upper = addRunAfter(run, 3, 2);
  ElementId landing;
  edit([&] { landing = StairsLanding::createAutomaticLanding(&document, run.getId(), upper.getId()).front(); });
  const Geometry& body = *run.getGeometry();
  EXPECT_TRUE(body.validate());
  EXPECT_EQ(body.numSolids(), 1);
  EXPECT_NEAR(body.computeBBox()->getMin().z, 0, 1e-6);
  const XYZ end = (riserEndsOf(run).back()[0] + riserEndsOf(run).back()[1]) / 2, ahead(-1, 0, 0);
  // The two points are 0.4 apart along the direction of travel, and a rise of 0.2 between them is
  // a slope of one half. The landing's underside thus carries on the slope of the run instead of
  // starting with a step.
  EXPECT_NEAR(undersideAt(*document.getElement(landing)->getGeometry(), end + ahead * 0.3),
              undersideAt(body, end - ahead * 0.1) + 0.2, 0.01);

  // Taken before the conversion, which changes the same run. Afterwards the geometry is fetched
  // from the run again instead of through the earlier reference.
  double smooth = 0, converted = 0;
  body.computeVolume(smooth);
  edit([&] { run.convertToSketched(&document); });
  run.getGeometry()->computeVolume(converted);
  EXPECT_NEAR(converted, smooth, 0.02 * smooth);
}

TEST_F(WinderSolidsTest, AMirroredWinderHasTheMirroredBody) {
  dropSupports();
  cast();
  for (const auto& [numRisers, numLegs] : {std::pair(15, 3), std::pair(21, 2)})
    for (const auto style : {StairsWinderStyle::Balanced, StairsWinderStyle::SinglePoint}) {
      // Indexed by the turning direction: 0 holds the right turn, 1 the left.
      double volumes[2];
      for (const bool left : {false, true}) {
        const StairsRun& run = addWinder(numRisers, numLegs, left, style);
        run.getGeometry()->computeVolume(volumes[left]);
        edit([&] { document.deleteElementAndChildren(run.getId()); });
      }
      EXPECT_NEAR(volumes[0], volumes[1], 1e-5) << numRisers;
    }
}

// The legs of the balanced winder leave its risers one point on each side of the well.
TEST_F(WinderSolidsTest, RisersThatMeetInOnePointHaveAnUnderside) {
  dropSupports();
  cast();
  for (const int numRisers : {14, 17, 21}) {
    StairsRun& run = addWinder(numRisers, 3, numRisers == 17);
    double balanced = 0, singlePoint = 0;
    run.getGeometry()->computeVolume(balanced);
    // Changing the style of the existing run keeps the number of risers, the legs and the turn the
    // same, so the two volumes differ by style alone.
    edit([&] {
      run.setParameterValue(ElementId(WinderParameter::style), IntegerParameterValue(StairsWinderStyle::SinglePoint));
    });
    run.getGeometry()->computeVolume(singlePoint);
    EXPECT_EQ(run.getGeometry()->numSolids(), 1);
    EXPECT_NEAR(singlePoint, balanced, 0.1 * balanced);
    // Near the point the steps of the body begin several risers behind their lines.
    EXPECT_NEAR(computeTopArea(*run.getGeometry()), computeTopArea(*run.getFillerGeom()), 1e-3);
    edit([&] { document.deleteElementAndChildren(run.getId()); });
  }
}

// By less than a hundredth of a tread.
TEST_F(WinderSolidsTest, ACornerJustBehindARiserDoesNotFoldTheUnderside) {
  dropSupports();
  cast();
  // Has to follow cast, which sets this width to 3.
  edit([&] { type().setMinRunWidth(3.86); });
  for (const bool turnsLeft : {false, true}) {
    StairsRun& run = addWinder(14, 3, turnsLeft, StairsWinderStyle::SinglePoint);
    EXPECT_EQ(run.getGeometry()->numSolids(), 1);
    EXPECT_NEAR(computeTopArea(*run.getGeometry()), computeTopArea(*run.getFillerGeom()), 1e-3);
    edit([&] { document.deleteElementAndChildren(run.getId()); });
  }
}

// Also before a riser whose inner end lies next to those of several others.
TEST_F(WinderSolidsTest, TreadsLieOnTheFullDepthUpToTheNextRiser) {
  dropSupports();
  cast();
  auto& runType = *document.get<StairsRunType>(type().getRunTypeId());
  // With no separate treads, risers or nosing, the thickness measured below a point is that of the
  // body alone.
  edit([&] {
    type().setMinRunWidth(3.86);
    runType.setHasTread(false);
    runType.setHasRiser(false);
    runType.setNosingLength(0);
  });
  for (const bool turnsLeft : {false, true}) {
    StairsRun& run = addWinder(14, 3, turnsLeft, StairsWinderStyle::SinglePoint);
    const auto risers = riserEndsOf(run);
    for (std::size_t i = 3; i < risers.size(); ++i)
      for (const double share : {0.02, 0.5, 0.98}) {
        const auto pointOn = [&](std::size_t riser) {
          return vecLinCom(1 - share, risers[riser][0], share, risers[riser][1]);
        };
        constexpr double before = 0.02;
        const XYZ back = pointOn(i - 1) - pointOn(i);
        // The probe stands 0.02 before the riser. Where the previous riser is less than 0.04 away,
        // the probe would be nearer to that one or even behind it, so such places are skipped.
        if (vecLength(back) < 2 * before) continue;
        const double tread = run.getHeightAtRiserNew(static_cast<int>(i) - 1);
        const XYZ above = atHeight(pointOn(i) + asUnitOrZero(back) * before, tread + 0.1);
        // The probe starts 0.1 above the tread, and that gap is taken off again.
        EXPECT_GT(thicknessBelow({shapeOf(&run)}, above, 0.1) - 0.1, runType.getStructuralDepth() - 1e-3)
            << i << " " << share;
      }
    edit([&] { document.deleteElementAndChildren(run.getId()); });
  }
}

TEST_F(WinderSolidsTest, ALoopOnASurfaceBecomesAColumn) {
  LocalGeomGenerator names;
  auto column = makeOwner<Geometry>();
  column->setGeomGenerator(&names);
  const CurveLoop loop = closedPolyline({{0, 0, 0}, {4, 0, 2}, {4, 2, 2}, {0, 2, 0}});
  // The normal (-1, 0, 2) gives the plane z = x / 2, which holds all four corners: x = 4 has z =
  // 2.
  const Plane slope({}, asUnitOrZero({-1, 0, 2}));
  ASSERT_EQ(extrudeUpGeom(&loop, &slope, 3, {112, 7}, 71, 7, *column, {}), ErrCode::ok);
  double volume = 0;
  column->computeVolume(volume);
  // The footprint of 4 by 2 times a height of 3. Measuring the height along the normal of the
  // slope would give more, about 26.8.
  EXPECT_NEAR(volume, 24, 1e-9);
  EXPECT_TRUE(column->findFace(names.getFaceId({112, 7})));
}

TEST_F(WinderSolidsTest, ARiserThatIsMovedPastACornerMeetsTheNextLeg) {
  const StairsRun& run = addWinder(15, 2, true);
  const StairsRunLayoutInfo& layout = run.getCompatibleCrvInfo();
  // Stops at the last riser before one that meets a later segment of the left boundary, so a small
  // move forward takes it past the corner.
  auto riser = layout.begin();
  while (layout.getRiserIntInfoPtr(layout.getRiserItorAtIdx(riser.position() + 1), true)->boundarySegId == 0) ++riser;
  for (const bool left : {true, false}) {
    int segment = 0;
    double param = 0;
    bool found = false;
    StairsRailingGRepConstructionUtils::findBackShiftedRiserIntersection(
        riser.get(), &segment, &param, -0.3, left, left ? layout.getLeftBdryPtr() : layout.getRightBdryPtr(), true,
        &run, found);
    ASSERT_TRUE(found);
    // In a left turn the inner corner is on the left. The moved line has passed it there and meets
    // segment 1, while on the outer side it still meets segment 0.
    EXPECT_EQ(segment, left ? 1 : 0);
    const XYZ place = (left ? layout.getLeftBdryPtr() : layout.getRightBdryPtr())->getCurve(segment)->evaluate(param);
    EXPECT_NEAR(pntLineDist(place, static_cast<const GLine&>(*riser.get()->getCurve(0))), 0.3, 1e-9);
  }
}

TEST_F(WinderSolidsTest, StringersGoRoundTheCornersWithoutAStep) {
  StairsRun& run = addWinder(15, 2, false, StairsWinderStyle::SinglePoint);
  edit([&] { run.getWinderRunCellFW()->getWinderPatternForWrite()->setHasFilletAtInnerCorner(&run, true); });
  // The run turns right, so side 1 is the inner one with the fillet and has to join exactly,
  // whereas the outer side is allowed 0.05.
  for (int side : {0, 1}) {
    const auto supports = supportsOn(run, side);
    ASSERT_GE(supports.size(), 3u);
    for (std::size_t i = 1; i < supports.size(); ++i) {
      const GCurve &before = *supports[i - 1]->getSupportPathCurve(), &after = *supports[i]->getSupportPathCurve();
      // The two legs may differ in slope, and so in how far their stringers stand above the nosings.
      EXPECT_NEAR(after.getEnd(0).z, before.getEnd(1).z, side == 1 ? 1e-6 : 0.05) << side << " " << i;
      EXPECT_TRUE(supports[i]->getIsShort() || supports[i]->getGeometry()->numSolids() == 1);
    }
  }

  edit([&] { run.convertToSketched(&document); });
  // The supports are looked up afresh, since the conversion may have replaced those found before.
  for (int side : {0, 1})
    for (const StairsSupport* support : supportsOn(run, side))
      EXPECT_TRUE(as<StairsSketchedRunSupportCell>(support->getSupportCell()));
  EXPECT_EQ(findFaults(document), "");
}

// Beyond a fillet it is as deep as before it.
TEST_F(WinderSolidsTest, TheInnerStringerHoldsTheTreadsBesideFillets) {
  using enum StairsWinderStyle::Enum;
  const struct {
    int numLegs, numRisers;
    StairsWinderStyle::Enum style;
    double radius, treadDepth;
  } cases[] = {{2, 17, Balanced, 0.6, 1},    {3, 14, Balanced, 0.1, 0.917},  {3, 17, Balanced, 0.3, 0.917},
               {3, 20, Balanced, 0.3, 1.1},  {3, 17, SinglePoint, 0.3, 1},   {3, 15, SinglePoint, 0.6, 1},
               {3, 18, SinglePoint, 0.6, 1}, {3, 19, SinglePoint, 0.3, 0.95}};
  for (const auto& [numLegs, numRisers, style, radius, treadDepth] : cases) {
    SCOPED_TRACE(testing::Message() << numLegs << " legs, " << numRisers << " risers, style " << style << ", radius "
                                    << radius);
    // The depth is set before the run is laid out. The named captures copy structured bindings,
    // which some compilers do not let a lambda capture by reference.
    edit([&, depth = treadDepth] { stairs->setActualTreadDepth(depth); });
    StairsRun& run = addWinder(numRisers, numLegs, true, style);
    edit([&, radius = radius] {
      run.setParameterValue(ElementId(WinderParameter::hasFillet), IntegerParameterValue(1));
      run.setParameterValue(ElementId(WinderParameter::filletRadius), DoubleParameterValue(radius));
    });
    const auto risers = riserEndsOf(run);
    for (int i = 2; i + 1 < numRisers; ++i) {
      const auto& [left, right] = risers[static_cast<std::size_t>(i)];
      // The run turns left, so its inner edge is the left one. A point 0.02 beyond that end of the
      // riser is off the tread and within the stringer.
      const XYZ inStringer = left + asUnitOrZero(left - right) * 0.02;
      // The extremes are gathered over all supports on the side, as the point may lie in any of
      // them. If no ray hits, the starting values fail the first two checks below.
      double bottom = 1e9, top = -1e9;
      for (const StairsSupport* support : supportsOn(run, 0))
        if (const SolidShapePtr shape = shapeOf(support)) {
          if (const auto hit = shape->firstHit(atHeight(inStringer, -20), zAxis, 1e-7))
            bottom = std::min(bottom, hit->second - 20);
          if (const auto hit = shape->firstHit(atHeight(inStringer, 20), -zAxis, 1e-7))
            top = std::max(top, 20 - hit->second);
        }
      // The stringer has to reach from below the underside of the tread before the riser to above
      // the underside of the tread behind it. The limit of 1.4 keeps it from growing deeper next
      // to a fillet.
      EXPECT_LT(bottom, run.getHeightAtRiserNew(i - 1) - run.getTreadThickness()) << i;
      EXPECT_GT(top, run.getHeightAtRiserNew(i) - run.getTreadThickness()) << i;
      EXPECT_LT(top - bottom, 1.4) << i;
    }
    edit([&] { document.deleteElementAndChildren(run.getId()); });
  }
}

}  // namespace
