// The solids of spiral, winder and sketched runs.
#include "Orbisk/SurfaceArea.h"
#include "Sorvik/FamilySymbol.h"
#include "TolvaneDB/ADocWarnings.h"
#include "fixtures/Drawings.h"
#include "fixtures/ShapedRuns.h"
#include "fixtures/Solids.h"
#include "frame/AscendraFailures.h"
#include "stairs/component/StairJoinUtils.h"
#include "stairs/component/StairsRunAndLandingUtils.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/run/winder/StairsWinderRunCell.h"
#include "stairs/solid/SolidHouse.h"

namespace {

// Fixture for runs that are not straight. Its helpers edit the types that the stairs uses at that
// moment, so a test that needs the cast type calls useCastType before it changes sizes through
// runType. Volumes are then compared with plan areas, with another solid, or with arithmetic.
class ShapedSolids : public ShapedRunsTest {
 protected:
  // Looked up anew on each call, because useCastType gives the stairs another type and with it
  // possibly another run type.
  StairsRunType& runType() { return *document.get<StairsRunType>(type().getRunTypeId()); }
  // Without nosings and risers the treads tile the plan of the run.
  void makePlain() {
    edit([&] {
      runType().setNosingLength(0);
      runType().setHasRiser(false);
    });
  }
  // The body may reach 3 below the base of the first riser, so the waist is not cut short at the
  // foot and the formulas in the tests hold for the whole length of the run. The first two
  // settings belong to the type and so reach other runs of that type too.
  void cast(StairsUndersideSurfaceType::Enum underside, StairsRun& run) {
    edit([&] {
      runType().setHasMonolithicSupport(true);
      runType().setUndersideSurfaceType(underside);
      run.setExtendBelowRiserBase(-3);
    });
  }
  void useCastType() {
    edit([&] {
      for (const StairsType* type : document.all<StairsType>())
        if (type->getConstructionMethod() == StairsConstructionMethod::CastInPlace) stairs->changeTypeId(type->getId());
      // Set after the change of type, so the tests count on a tread depth of 1 under the new type.
      stairs->setActualTreadDepth(1);
    });
  }
  // The outline is extruded by a height of 1, so the volume of the slab is the number of its area.
  static double planAreaOf(const StairsRun& run) {
    const Owner<CurveLoop> outline = run.getFootprintBoundary();
    Geometry slab;
    EXPECT_EQ(slab.extrudeCurveLoop(*outline, zAxis, 1, -1, -1, 0, 0, {}, {}), ErrCode::ok);
    return volumeOf(slab);
  }
  // Needs makePlain first, since nosings and risers would add to the volume. The count of solids
  // is checked as well, because treads that had merged or split could still have the right volume
  // in total.
  void expectTreadsTile(const StairsRun& run) {
    EXPECT_NEAR(volumeOf(treadsOf(run)), planAreaOf(run) * runType().getTreadThickness(), 1e-6);
    EXPECT_EQ(treadsOf(run).numSolids(), run.getNumberOfTreads());
  }
};

TEST_F(ShapedSolids, TreadsOfAWinderTileItsPlan) {
  makePlain();
  expectTreadsTile(addWinder(12, 2, false));
}

TEST_F(ShapedSolids, TreadsOfASketchTileItsPlan) {
  makePlain();
  expectTreadsTile(addSketched(RunSketch::flared(4)));
}

TEST_F(ShapedSolids, WarnOfRisersAndNosingsThatCannotBeSwept) {
  dropSupports();
  RunSketch sketch{.path = polyline({{-0.5, 0, 0}, {3, 0, 0}})};
  for (const double y : {1.5, -1.5}) sketch.boundaries.append(makeOwner<GLine>(XYZ(0, y, 0), XYZ(3, y, 0)));
  // The first riser is an arc with a half chord of 1.5 and a rise of 0.5, so its radius is (1.5 *
  // 1.5 + 0.5 * 0.5) / (2 * 0.5) = 2.5.
  sketch.risers.append(GArc::create3PntArc({0, 1.5, 0}, {-0.5, 0, 0}, {0, -1.5, 0}));
  for (const double x : {1.5, 3.}) sketch.risers.append(makeOwner<GLine>(XYZ(x, 1.5, 0), XYZ(x, -1.5, 0)));
  StairsRun& run = addSketched(sketch);
  ElementId acrossTheAxis;
  edit([&] {
    auto symbol = makeOwner<FamilySymbol>(&document, FamilySymbol::profileCategory);
    // The profile is 3 deep, more than the radius of 2.5, so it crosses the axis of the arc when
    // it is swept along the first riser. The straight risers have no such limit.
    symbol->addProfileLoop(owned(closedPolyline({{0, 0, 0}, {3, 0, 0}, {3, -0.1, 0}, {0, -0.1, 0}})));
    acrossTheAxis = document.addElement(std::move(symbol));
  });
  // Joins the type numbers of the kept warnings without a separator, so a warning that was posted
  // twice would show as "4444" and not as "44".
  const auto warnings = [&] {
    std::string types;
    if (const ADocWarnings* all = ADocWarnings::get(&document))
      for (const Owner<PostedWarning>& warning : all->getKept().getAll())
        if (as<BasicWarning>(warning.get())) types += std::to_string(warning->getWarningType());
    return types;
  };
  EXPECT_EQ(warnings(), "");
  edit([&] { runType().setRiserProfileTypeId(acrossTheAxis); });
  EXPECT_EQ(warnings(), "44");
  // Builds the run again with the same bad profile. The warning has to stay, but must not pile up.
  edit([&] { run.setExtendBelowRiserBase(-1); });
  EXPECT_EQ(warnings(), "44");
  // Both changes in one edit: the warning about the riser has to go in the same step in which the
  // one about the nosing comes.
  edit([&] {
    runType().setRiserProfileTypeId(invalidElementId);
    runType().setNosingProfileTypeId(acrossTheAxis);
  });
  EXPECT_EQ(warnings(), "43");
  edit([&] { runType().setNosingProfileTypeId(invalidElementId); });
  EXPECT_EQ(warnings(), "");
}

// With a structural depth that reaches past the inner ends of several treads.
TEST_F(ShapedSolids, ASteppedBodyLiesUnderAllTreads) {
  useCastType();
  using enum StairsWinderStyle::Enum;
  // A fillet of 0 stands for none. The numbers of risers differ between the cases, so they serve
  // to name the case in a failure.
  const struct {
    int numRisers, numLegs;
    StairsWinderStyle::Enum style;
    double depth, fillet;
  } cases[] = {{13, 3, SinglePoint, 0.5, 0},
               {18, 2, Balanced, 0.5, 0.59},
               {16, 3, Balanced, 0.7, 0},
               {12, 3, Balanced, 1, 0.25},
               {16, 2, SinglePoint, 1, 0.25}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.numRisers);
    edit([&] {
      runType().setStructuralDepth(c.depth);
      runType().setUndersideSurfaceType(StairsUndersideSurfaceType::Stepped);
    });
    StairsRun& run = addWinder(c.numRisers, c.numLegs, true, c.style);
    if (c.fillet > 0)
      edit([&] {
        StairsWinderPattern& pattern = *run.getWinderRunCellFW()->getWinderPatternForWrite();
        pattern.setFilletRadiusAtInnerCorner(&run, c.fillet);
        pattern.setHasFilletAtInnerCorner(&run, true);
      });
    // The filler has the plan of the steps. If the body missed a strip under some tread, its
    // upward area would be smaller; if it stood out beyond the treads, larger.
    EXPECT_NEAR(computeTopArea(bodyOf(run)), computeTopArea(*run.getFillerGeom()), 1e-6);
    EXPECT_EQ(bodyOf(run).numSolids(), 1);
    edit([&] { document.deleteElementAndChildren(run.getId()); });
  }
  // Or is as deep as the post is thick.
  for (const double depth : {0.575, 0.9}) {
    SCOPED_TRACE(depth);
    edit([&] { runType().setStructuralDepth(depth); });
    // The radius is that of the middle of the run. With a run 3 wide, 2.2 leaves 2.2 - 1.5 = 0.7
    // inside.
    const StairsRun& run = addSpiral(2.2, 5);
    EXPECT_NEAR(computeTopArea(bodyOf(run)), computeTopArea(*run.getFillerGeom()), 1e-6);
    edit([&] { document.deleteElementAndChildren(run.getId()); });
  }
}

// The blocks begin a nosing behind the riser lines, and two of them end at nearly the same place there.
TEST_F(ShapedSolids, BlocksOfAWinderMeetWhereATreadEndsInAPoint) {
  dropSupports();
  edit([&] {
    type().setMinRunWidth(3.56525);
    type().setMinTreadDepth(0.98425);
    stairs->setActualTreadDepth(0.98425);
    runType().setHasRiser(false);
    runType().setNosingLength(0.12985);
  });
  // Tried in both directions of turning. Blocks that missed each other at the point would leave
  // more than one solid.
  for (const bool turnsLeft : {false, true})
    EXPECT_EQ(addWinder(13, 3, turnsLeft, StairsWinderStyle::SinglePoint).getFillerGeom()->numSolids(), 1);
}

// So do its steps, which reach on by their depth.
TEST_F(ShapedSolids, StepsOfAWinderMeetWhereABoxEndsInAPoint) {
  dropSupports();
  useCastType();
  edit([&] {
    type().setMinRunWidth(3.006944);
    type().setMinTreadDepth(0.9300968);
    stairs->setActualTreadDepth(0.9300968);
    runType().setHasTread(false);
    runType().setHasRiser(false);
    runType().setNosingLength(0);
    runType().setStructuralDepth(0.4846382);
    runType().setUndersideSurfaceType(StairsUndersideSurfaceType::Stepped);
  });
  for (const bool turnsLeft : {false, true}) EXPECT_EQ(bodyOf(addWinder(20, 3, turnsLeft)).numSolids(), 1);
}

TEST_F(ShapedSolids, ALandingHasItsTreadHoweverShortItsInnerEdges) {
  dropSupports();
  const StairsRun& lower = addRun({}, {9, 0, 0});
  const auto volumeWith = [&](double edge) {
    // The lower run ends at x = 9 and the upper one, 3 wide, has its near side at x = 9 + edge. So
    // edge is the length of one inner edge of the landing between them.
    const StairsRun& upper = addRun({10.5 + edge, 2, 5}, {10.5 + edge, 11, 5});
    ElementId id;
    edit([&] { id = StairsLanding::createAutomaticLanding(&document, lower.getId(), upper.getId()).front(); });
    const double volume = volumeOf(treadsOf(*document.get<StairsLanding>(id)));
    // Removes the landing together with the upper run, so the lower run is free for the next call.
    edit([&] { document.deleteElementsAndChildren({id, upper.getId()}); });
    return volume;
  };
  const double thickness = document.get<StairsRunType>(type().getRunTypeId())->getTreadThickness();
  const double wide = volumeWith(0.5);
  // The landing grows by the width of the lower run, 3, for each unit of edge. With an edge of 0.1
  // its plan is (0.5 - 0.1) * 3 = 1.2 smaller than with 0.5.
  for (const double edge : {0.05, 0.1, 0.12})
    EXPECT_NEAR(wide - volumeWith(edge), (0.5 - edge) * 3 * thickness, 1e-6) << edge;
}

TEST_F(ShapedSolids, ASpiralHasAWaistAlongItsHelix) {
  makePlain();
  constexpr double radius = 4, riser = 0.5;
  StairsRun& run = addSpiral(radius, -pi / 4);
  expectTreadsTile(run);
  cast(StairsUndersideSurfaceType::Smooth, run);
  // Area divided by width is the length of the run along its middle, and that divided by the
  // treads is the depth of one tread there.
  const double area = planAreaOf(run), depth = area / run.getActualRunWidth() / run.getNumberOfTreads();
  // The structural depth is measured square to the slope. Measured upright it is longer by
  // hypot(1, slope): at riser 0.5 and depth 1 a depth of 0.5 becomes about 0.559.
  const double waist = runType().getStructuralDepth() * std::hypot(1, riser / depth);
  // Above the waist the steps are triangles in section, which fill half a riser on average.
  EXPECT_NEAR(volumeOf(bodyOf(run)), area * (waist + riser / 2), 1e-3);
  EXPECT_EQ(bodyOf(run).numSolids(), 1);
}

TEST_F(ShapedSolids, ASpiralOfTwoTurnsIsOneBodyWithAnIdForEachStep) {
  dropSupports();
  makePlain();
  constexpr double riser = 0.5, width = 3, radius = 2.2;
  StairsRun& run = addSpiral(radius, -4 * pi);
  cast(StairsUndersideSurfaceType::Smooth, run);
  // Two turns lie over each other in plan, so the footprint is not used here. The depth along the
  // middle times the width gives the exact area of a ring-shaped tread.
  const double depth = radius * StairsRunAndLandingUtils::getAnglePerTread(radius, 1);
  const double waist = runType().getStructuralDepth() * std::hypot(1, riser / depth);
  EXPECT_NEAR(volumeOf(bodyOf(run)), run.getNumberOfTreads() * depth * width * (waist + riser / 2), 1e-2);
  EXPECT_EQ(bodyOf(run).numSolids(), 1);

  std::set<int> tops;
  // Picks the level upward faces. The face with the same tag in the filler has to lie at the same
  // height, so a tag leads from the body to the right step even where two turns lie above one
  // another.
  for (const Face* face : bodyOf(run).getFaces())
    if (const auto* plane = as<Plane>(face->getSurface()); plane && plane->getNorm().z > 0.99) {
      EXPECT_NEAR(run.getFillerGeom()->findFace(face->getTag())->getFirstLoop()->first()->getEnd(0).z,
                  plane->getOrigin().z, 1e-6);
      tops.insert(face->getTag());
    }
  // The set drops repeated tags, so two steps that shared one would make it too small.
  EXPECT_EQ(std::ssize(tops), run.getNumberOfTreads());
}

// Its steps begin up to a quarter of a turn behind their risers there.
TEST_F(ShapedSolids, ASpiralRoundAThinPostIsOneBodyUnderAllTreads) {
  dropSupports();
  useCastType();
  const struct { double postRadius, angle; } cases[] = {{0.016, 5.418}, {0.049, -5.01}, {0.135, 5.761}};
  for (const auto& [postRadius, angle] : cases) {
    // Half the width of 3 is added, so the inner side of the run lies at the radius of the post.
    StairsRun& run = addSpiral(postRadius + 1.5, angle);
    EXPECT_EQ(bodyOf(run).numSolids(), 1) << postRadius;
    EXPECT_NEAR(computeTopArea(bodyOf(run)), computeTopArea(*run.getFillerGeom()), 1e-3) << postRadius;
    edit([&] { document.deleteElementAndChildren(run.getId()); });
  }
}

TEST_F(ShapedSolids, ASketchOfASpiralHasItsBody) {
  dropSupports();
  for (const auto& [radius, angle] : {std::pair(4., -pi / 4), {3., 6.}, {1.65, 5.1}}) {
    StairsRun& run = addSpiral(radius, angle);
    cast(StairsUndersideSurfaceType::Smooth, run);
    edit([&] { run.setEndWithRiser(false); });
    // Taken before the conversion, which makes the same run build its body from curves instead of
    // from its spiral.
    const double ofSpiral = volumeOf(bodyOf(run));
    edit([&] { run.convertToSketched(&document); });
    EXPECT_NEAR(volumeOf(bodyOf(run)), ofSpiral, 1e-3) << radius;
    EXPECT_NEAR(computeTopArea(bodyOf(run)), computeTopArea(*run.getFillerGeom()), 1e-3) << radius;
    edit([&] { document.deleteElementAndChildren(run.getId()); });
  }
}

// They do not turn by equal angles, as a helix does.
TEST_F(ShapedSolids, TaperingTreadsBetweenStraightSidesLieOnTheFullDepth) {
  useCastType();
  makePlain();
  constexpr int numTreads = 12;
  constexpr double left = 0.98, right = 1.12;  // depth of the treads
  for (const double sense : {1., -1.}) {
    // Riser i goes from i * 0.98 on one side to i * 1.12 on the other, 4 apart, so the risers fan
    // out without a common helix. The sense of -1 swaps the sides.
    const auto riserAt = [&](int i) { return GLine(XYZ(i * left, 2 * sense, 0), XYZ(i * right, -2 * sense, 0)); };
    RunSketch sketch{.path = polyline({{}, {numTreads * (left + right) / 2, 0, 0}})};
    for (const int end : {0, 1})
      sketch.boundaries.append(makeOwner<GLine>(riserAt(0).getEnd(end), riserAt(numTreads).getEnd(end)));
    for (int i = 0; i <= numTreads; ++i) sketch.risers.append(makeOwner<GLine>(riserAt(i)));
    StairsRun& run = addSketched(sketch);
    for (int i = 1; i < numTreads; ++i)
      for (const double across : {0.01, 0.5, 0.99}) {
        // Just before the next riser, at the rear of tread i. The underside climbs along the run
        // while the tread stays level, so the body is thinnest there.
        const XYZ atRear = riserAt(i).evaluate(across, true) - XYZ(0.01, 0, 0);
        const double top = i * run.getActualRiserHeight() - runType().getTreadThickness();
        // The probe starts 0.1 above the top of the body, and this 0.1 is taken off again.
        const double depth = thicknessBelow({shapeOf(&run)}, atHeight(atRear, top + 0.1), 0.1) - 0.1;
        // Near the foot the body cannot be deeper than its top is high above the floor, hence the
        // smaller of the two.
        EXPECT_GT(depth, std::min(runType().getStructuralDepth(), top) - 1e-3) << i << ' ' << across;
      }
    edit([&] { document.deleteElementAndChildren(run.getId()); });
  }
}

TEST_F(ShapedSolids, ADeepTreadOfASketchLiesOnALevelSlab) {
  makePlain();
  RunSketch sketch{.path = polyline({{0, 0, 0}, {10, 0, 0}})};
  for (const double y : {1.5, -1.5}) sketch.boundaries.append(makeOwner<GLine>(XYZ(0, y, 0), XYZ(10, y, 0)));
  // Seven treads: six are 1 deep, and the one from 3 to 7 is 4 deep.
  for (const double x : {0, 1, 2, 3, 7, 8, 9, 10})
    sketch.risers.append(makeOwner<GLine>(XYZ(x, 1.5, 0), XYZ(x, -1.5, 0)));
  StairsRun& run = addSketched(sketch);
  cast(StairsUndersideSurfaceType::Smooth, run);
  // The flight below rises to the slab; the one above is cut off by it.
  const double slab = 0.5, waist = slab * std::hypot(1, 0.5), below = 0.5 + waist - slab, above = waist - slab;
  // The underside rises 1 in 2, so a wedge of height h is 2 * h long and has the area h * h. The
  // wedge below is added to the slab and the one above is taken away, which gives about 3 * 7.163
  // = 21.49.
  EXPECT_NEAR(volumeOf(bodyOf(run)), 3 * (6 * (0.25 + waist) + 4 * slab + below * below - above * above), 1e-7);
  EXPECT_EQ(bodyOf(run).numSolids(), 1);
}

TEST_F(ShapedSolids, OfTwoJoinedRunsExactlyOneHasTheRiser) {
  StairsRun& lower = addRun({}, {3, 0, 0});
  edit([&] { lower.setEndWithRiser(false); });
  StairsRun& upper = addRunAfter(lower, 0, 2);
  using End = StairsComponentLogicJoinEndType;
  edit([&] { StairJoinUtils::makeOneLogicJoin(&lower, End::ET_RunEnd, &upper, End::ET_RunStart); });
  cast(StairsUndersideSurfaceType::Smooth, lower);
  Geometry both;
  // A union counts an overlap of the two bodies once, and a gap between them would be missing from
  // the volume. So only bodies that fit together give the volume of a single run, 15 * 0.809 or
  // about 12.14.
  for (const StairsRun* run : {&lower, &upper}) booleanSolidsCopySecondOperand(both, bodyOf(*run), BooleanKind::Union);
  EXPECT_NEAR(volumeOf(both), 5 * 3 * (0.25 + 0.5 * std::hypot(1, 0.5)), 1e-7) << "as one run of five treads";
  // The lower run has already given up its riser at the joint, so the upper one may not drop the
  // last one.
  EXPECT_EQ(refusalOf([&] { upper.setBeginWithRiser(false); }), AscendraFailures::CannotDrawStairsError);
}

TEST_F(ShapedSolids, ACastSpiralFlowsIntoTheRunsThatAreJoinedToIt) {
  StairsRun& lower = addRun({4, -2, 0}, {4, 0, 0});
  useCastType();
  edit([&] { lower.setEndWithRiser(false); });
  StairsRun& spiral = addSpiral(4, pi / 4, Justification::Center, lower.getTopElevation());
  edit([&] { spiral.setEndWithRiser(false); });
  StairsRun& upper = addRunAfter(spiral, 0, 2);
  // Throws away what building the separate runs has posted, so the check below sees only the
  // warnings from joining them.
  takeWarnings();
  edit([&] {
    using End = StairsComponentLogicJoinEndType;
    StairJoinUtils::makeOneLogicJoin(&lower, End::ET_RunEnd, &spiral, End::ET_RunStart);
    StairJoinUtils::makeOneLogicJoin(&spiral, End::ET_RunEnd, &upper, End::ET_RunStart);
  });
  EXPECT_EQ(takeWarnings(), std::vector<std::string>());
  for (const StairsRun* run : {&spiral, &upper}) {
    EXPECT_EQ(bodyOf(*run).numSolids(), 1);
    const double underTreads = run->getBottomElevation() - runType().getTreadThickness();
    // A joined body does not stop at its base but goes on down to the waist of the run before it.
    // Its lowest point therefore lies about a structural depth under the first tread.
    EXPECT_NEAR(bodyOf(*run).computeBBox()->getMin().z, underTreads - runType().getStructuralDepth(), 0.15);
  }
}

TEST_F(ShapedSolids, ACastWinderLeavesNoSlitBeforeTheRunAboveIt) {
  useCastType();
  StairsRun& winder = addWinder(10, 2, true);
  edit([&] { winder.setEndWithRiser(false); });
  StairsRun& upper = addRunAfter(winder, 0, 2);
  using End = StairsComponentLogicJoinEndType;
  edit([&] { StairJoinUtils::makeOneLogicJoin(&winder, End::ET_RunEnd, &upper, End::ET_RunStart); });
  // The winder ends and the upper run begins on this line, with the upper run going towards
  // smaller x. Equal limits mean that the bodies touch.
  EXPECT_NEAR(bodyOf(winder).computeBBox()->getMin().x, bodyOf(upper).computeBBox()->getMax().x, 1e-6);
  EXPECT_EQ(bodyOf(winder).numSolids(), 1);
}

TEST_F(ShapedSolids, ATreadOnTheFloorHasNoBody) {
  useCastType();
  StairsRun& lower = addRun({}, {1, 0, 0});
  const StairsRun& upper = addRunAfter(lower, 3, 4);
  edit([&] { StairsLanding::createAutomaticLanding(&document, lower.getId(), upper.getId()); });
  EXPECT_GT(volumeOf(bodyOf(lower)), 0);
  // Without its first riser the only tread of this run lies at the level of the floor, which
  // leaves no height for a body.
  edit([&] { lower.setBeginWithRiser(false); });
  EXPECT_TRUE(bodyOf(lower).geomIsEmpty());
}

TEST_F(ShapedSolids, ASpiralMayBeWiderThanTheLandingAtItsTop) {
  dropSupports();
  const auto makeSpiral = [&]() -> StairsRun& { return addSpiral(5, 1.3); };
  StairsRun& alone = makeSpiral();
  edit([&] { alone.setActualRunWidth(3.4); });
  const double wide = volumeOf(treadsOf(alone));
  edit([&] { document.deleteElementAndChildren(alone.getId()); });

  StairsRun& run = makeSpiral();
  const auto [left, right] = riserEndsOf(run).back();
  // Level and square to the last riser, pointing on in the direction of the run: with the left end
  // at y = 1.5 and the right one at y = -1.5 it is along positive x.
  const XYZ ahead = asUnitOrZero(vecCross(zAxis, right - left)) * 3;
  const CurveLoop outline = closedPolyline({left, right, right + ahead, left + ahead});
  edit([&] { StairsLanding::createSketchedLanding(&document, stairs->getId(), &outline, run.getTopElevation()); });
  // The landing was drawn from the ends of the riser before this, so it keeps the old width while
  // the run grows past it.
  edit([&] { run.setActualRunWidth(3.4); });
  EXPECT_NEAR(volumeOf(treadsOf(run)), wide, 1e-3);
}

TEST_F(ShapedSolids, ASpiralRoundAThinPostHasAllItsRisers) {
  dropSupports();
  for (const double innerRadius : {0.03, 0.12})
    for (const double angle : {2.5, -2.5}) {
      StairsRun& run = addSpiral(1.5 + innerRadius, angle);
      int numRisers = 0;
      for (const Owner<Geometry>& solid : splitGeometryComponents(treadsOf(run))) {
        const Outline box = *solid->computeBBox();
        const double height = box.getMax().z - box.getMin().z;
        // The symbol holds treads and risers together. Treads are flat, so the height tells them
        // apart.
        if (height < 0.3) continue;
        ++numRisers;
        EXPECT_NEAR(volumeOf(*solid), 3 * height * run.getRiserThickness(), 0.005) << innerRadius << ' ' << angle;
      }
      // The run begins and ends with a riser, so there is one more than there are treads.
      EXPECT_EQ(numRisers, run.getNumberOfTreads() + 1) << innerRadius << ' ' << angle;
      edit([&] { document.deleteElementAndChildren(run.getId()); });
    }
}

// Beside a post a box of the cutter reaches under several treads, and past the end of the run.
TEST_F(ShapedSolids, ASteppedSpiralBearsAllItsTreads) {
  useCastType();
  dropSupports();
  const struct {
    double innerRadius, depth;
    bool isBare;
  } cases[] = {{0.1, 0.5, false}, {0.74, 0.62, true}, {2, 0.5, false}};
  // A bare case has neither treads nor risers, so there the body alone makes up the steps.
  for (const auto& c : cases) {
    edit([&] {
      runType().setUndersideSurfaceType(StairsUndersideSurfaceType::Stepped);
      runType().setStructuralDepth(c.depth);
      runType().setHasTread(!c.isBare);
      runType().setHasRiser(!c.isBare);
    });
    StairsRun& run = addSpiral(1.5 + c.innerRadius, 2.5);
    EXPECT_NEAR(computeTopArea(bodyOf(run)), computeTopArea(*run.getFillerGeom()), 1e-4) << c.innerRadius;
    EXPECT_EQ(bodyOf(run).numSolids(), 1);
    edit([&] { document.deleteElementAndChildren(run.getId()); });
  }
}

// The sides of the landing lie in line with a riser far below it.
TEST_F(ShapedSolids, ALandingDoesNotDistortTheTreadsBelowIt) {
  // Nearly a full turn, which brings the top of the run round to above its first risers.
  StairsRun& run = addSpiral(4, 1.9 * pi);
  const double alone = volumeOf(treadsOf(run));
  const StairsRun& upper = addRunAfter(run, 3, 2);
  edit([&] { StairsLanding::createAutomaticLanding(&document, run.getId(), upper.getId()); });
  EXPECT_NEAR(volumeOf(treadsOf(run)), alone, 1e-3);
}

}  // namespace
