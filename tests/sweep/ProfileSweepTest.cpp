/*
 * Sweeps small profiles along lines, arcs and helices and compares the solids with volumes, boxes
 * and face counts worked out by hand. Nosings and rails hand their profile and path directly to a
 * sweep function. Stringers first collect segments in a StairsSweepPath, whose sweep info supplies
 * the section, and are built by makeSweepGeometry. The results land in a SweptBody, which is also
 * the target when a sweep is united with something already there.
 */
#include "Sweeps.h"
#include "fixtures/OpenSheet.h"
#include "sweep/NosingSweepInfo.h"
#include "sweep/StringerSweepInfos.h"
#include "sweep/SweepCurves.h"

using namespace StairsRailingGeometryUtils;

namespace {
SweepInfoData stringerSizes() {
  // The section is 0.25 by 1, so the area in the expected volumes is 0.25. The material is looked
  // for on the finished faces.
  SweepInfoData data;
  data.treadThickness = 0.2, data.riserHeight = 0.6;
  data.stringerThickness = 0.25, data.stringerHeight = 1;
  data.materialId = ElementId(77);
  return data;
}

Owner<CurveLoop> roundProfile(double radius) {
  auto loop = makeOwner<CurveLoop>();
  loop->append(levelArc({}, radius, 0, pi));
  loop->append(levelArc({}, radius, pi, twoPi));
  // Two half circles make up the ring, and the loop is marked as closed by hand.
  loop->setIsOpen(false);
  return loop;
}
}  // namespace

TEST(ProfileSweep, ANosingOnThreeSidesIsOneMitredSolid) {
  const Owner<CurveLoop> profile = makePolygonProfile({{0, 0}, {-0.1, 0}, {-0.1, -0.2}, {0, -0.2}});
  SweptBody body;
  ASSERT_EQ(sweepNosingProfile(polyline({{4, 1, 3}, {4, 0, 3}, {0, 0, 3}, {0, 1, 3}}), {*profile}, body), 0);
  EXPECT_EQ(body.numSolids(), 1);
  // Seen from above, the nosing is the 4.2 by 1.1 outline less the 4 by 1 tread, an area of 0.62.
  // With a height of 0.2 that makes 0.124.
  EXPECT_NEAR(body.volume(), 0.2 * (4.2 * 1.1 - 4), 1e-9);
  EXPECT_EQ(body.box(), "(-0.1,-0.1,2.8)(4.1,1,3)");
}

TEST(ProfileSweep, ANosingEndsOnItsSurfacesAndJoinsTheTread) {
  const Owner<CurveLoop> profile = makePolygonProfile({{0, 0}, {-0.1, 0}, {-0.1, -0.2}, {0, -0.2}}),
                         flat = makePolygonProfile({{0, 0}, {-0.1, 0}});
  SweptBody tread;
  tread.extrudeCurveLoop(closedPolyline({{0, 0, 1.8}, {4, 0, 1.8}, {4, 1, 1.8}, {0, 1, 1.8}}), zAxis, 0.2, -1, -1, 0, 0,
                         {}, {});
  // Passes through the start of the front at 45 degrees, so the nosing gets a slanted end there.
  const Plane askew({4, 0, 0}, {1, 1, 0});
  const auto add = [&](const CurveLoop& section) {
    CurveLoop front = polyline({{4, 0, 0}, {0, 0, 0}});
    return StairsRailingGRepConstructionUtils::sweepAndTrySafelyAddGeom(
        &tread.generator, front, 20, 0, 2, {section, &askew}, BooleanKind::Union, 27, nullptr, tread);
  };
  // Two corners enclose no area, so nothing can be added. The tread has to survive this attempt
  // unharmed for the next one.
  EXPECT_FALSE(add(*flat));
  EXPECT_TRUE(add(*profile));
  EXPECT_EQ(tread.numSolids(), 1);
  // The tread covers 4 and the nosing 4 x 0.1 = 0.4. The slanted end adds a triangle of 0.1 x 0.1
  // / 2 = 0.005.
  EXPECT_NEAR(tread.volume(), 0.2 * (4 + 0.4 + 0.005), 1e-9);
}

TEST(ProfileSweep, AFailedUnionLeavesTheTargetWhatItHad) {
  SweptBody open;
  // A single open face is no solid, so uniting a stringer with it fails. The face must still be
  // there afterwards.
  open.transferContent(*openSheet());
  StairsSweepPath carriage(makeOwner<OpenStringerSweepInfo>(&open, false, stringerSizes()));
  appendSlopedLines(carriage, {{0, 0, 0}, {6, 0, 0}});
  EXPECT_NE(carriage.makeSweepGeometry(), ErrCode::ok);
  EXPECT_EQ(open.getFaces().size(), 1);

  const Owner<CurveLoop> nosing = makePolygonProfile({{0, 0}, {-0.1, 0}, {-0.1, -0.2}, {0, -0.2}});
  // The difference comes first because it must leave the sheet alone. The union after it reports
  // success and puts the six faces of the straight nosing beside the one of the sheet, which makes
  // 7.
  for (const BooleanKind kind : {BooleanKind::Difference, BooleanKind::Union}) {
    CurveLoop front = polyline({{4, 0, 0}, {0, 0, 0}});
    const bool isAdded = kind == BooleanKind::Union;
    EXPECT_EQ(StairsRailingGRepConstructionUtils::sweepAndTrySafelyAddGeom(&open.generator, front, 20, 0, 0, {*nosing},
                                                                           kind, 27, nullptr, open),
              isAdded);
    EXPECT_EQ(open.getFaces().size(), isAdded ? 7 : 1);
  }
}

TEST(ProfileSweep, StringersButtAtCornersAndEndOnTheirNeighboursUnderside) {
  SweptBody corner;
  StairsSweepPath around(makeOwner<ClosedStringerSweepInfo>(&corner, false, false, stringerSizes()));
  appendSlopedLines(around, {{0, 0, 0}, {4, 0, 0}, {4, 3, 0}});
  ASSERT_EQ(around.makeSweepGeometry(), 0);
  EXPECT_EQ(corner.box(), "(0,-0.25,-1)(4.25,3,0)");
  // One piece runs on past the corner to 4.25 and the other one, 3 long, butts against it. That
  // gives 7.25 in length at a section of 0.25.
  EXPECT_NEAR(corner.volume(), 0.25 * 7.25, 1e-9);

  SweptBody flight;
  StairsSweepPath up(makeOwner<ClosedStringerSweepInfo>(&flight, true, false, stringerSizes()));
  appendSlopedLines(up, {{-2, 0, 0}, {0, 0, 0}, {4, 0, 3}});
  ASSERT_EQ(up.makeSweepGeometry(), 0);
  EXPECT_EQ(flight.box(), "(-2,0,-1)(4,0.25,3)");
  // The flight rises 3 over 4 and has vertical ends, so its side covers 4 x 1.25 = 5. At the joint
  // it would hang 0.25 below the level piece, whose underside is at -1. The triangle beneath is
  // cut off: 0.25 high and 0.25 / 0.75 long, as the slope is 0.75.
  EXPECT_NEAR(flight.volume(), 0.25 * (2 + 5 - 0.25 * (0.25 / 0.75) / 2), 1e-9);
  for (const Face* face : flight.getFaces()) EXPECT_EQ(face->getMaterialId(), ElementId(77));
}

// Else the cut level with the neighbour would take off a sliver.
TEST(ProfileSweep, AStringerThatEndsAHairAboveItsNeighbourIsNotCut) {
  const auto countFaces = [](double hair) {
    SweptBody corner;
    StairsSweepPath around(makeOwner<OpenStringerSweepInfo>(&corner, false, stringerSizes()));
    around.appendSegmentWithHeights(GLine({0, 0, 0}, {4, 0, 0}), {0, 3});
    // Starts a hair below the 3 at which the first piece ends. The face count has to be the same
    // as for pieces that meet exactly.
    around.appendSegmentWithHeights(GLine({4, 0, 0}, {4, 4, 0}), {3 - hair, 6});
    EXPECT_EQ(around.makeSweepGeometry(), 0);
    return corner.getFaces().size();
  };
  EXPECT_EQ(countFaces(4e-6), countFaces(0));
}

TEST(ProfileSweep, ASlopedArcBecomesAHelicalSolid) {
  for (const double turn : {pi / 2, -pi / 2})
    for (const bool asHelix : {false, true}) {
      SweptBody body;
      const Owner<GArc> arc = levelArc({}, 4, 0.5, 0.5 + turn);
      // Slope length over plan length: the quarter turn at radius 4 is 2 pi long and rises 3,
      // which gives about 1.108. A section 1 deep across the slope measures that much vertically,
      // so the lowest point is 10 - stretch.
      const double stretch = std::hypot(2 * pi, 3) / (2 * pi);
      StairsSweepPath path(makeOwner<MiddleStringerSweepInfo>(&body, 0, stringerSizes()));
      path.appendSegmentWithHeights(*arc, {10, 13});
      SweepLoops loops(1);
      loops[0].isPlain = false;
      loops[0].curves.append(StairsStringerRailUtil::makeSlopedCurve(arc.get(), 10, 13));
      // The same body is built in two ways, from a ready helix and from a level arc with heights,
      // and both have to meet the same numbers.
      ASSERT_EQ(asHelix ? sweepProfileAlongPathV8X({path.getSweepInfo(), zAxis, stretch}, loops, &body, false)
                        : path.makeSweepGeometry(),
                0);
      EXPECT_NEAR(body.volume(), 0.25 * stretch * 2 * pi, 1e-3);
      EXPECT_NEAR(body.computeBBox()->getMin().z, 10 - stretch, 1e-3);
      EXPECT_NEAR(body.computeBBox()->getMax().z, 13, 1e-3);
    }
}

TEST(ProfileSweep, ARoundRailFollowsLinesAndHelices) {
  const Owner<CurveLoop> profile = roundProfile(0.1);
  SweptBody body;
  NosingSweepInfo info(nullptr, nullptr, *profile, 0, body, {}, false);
  OwnerArr<CurveLoop> loops;
  loops.append(owned(polyline({{0, -3, 0}, {4, -3, 0}, {4, 0, 0}})));
  loops.append(makeOwner<CurveLoop>());
  loops[1]->append(StairsStringerRailUtil::makeSlopedCurve(levelArc({}, 4, 0, pi / 2).get(), 0, 3));
  ASSERT_EQ(sweepProfileAlongPath({info}, loops, &body), 0);
  // A circle of radius 0.1 has the area pi x 0.01. The lines are 4 + 3 = 7 long and the helix is
  // the hypotenuse of 2 pi and 3. The mitre at the corner takes away as much as it adds, since the
  // path runs through the centre of the circle.
  EXPECT_NEAR(body.volume(), pi * 0.01 * (7 + std::hypot(2 * pi, 3)), 1e-3);
}

TEST(ProfileLoops, AreToldApartAndPlaced) {
  EXPECT_TRUE(isCircularProfileLoop(roundProfile(1).get()));
  EXPECT_TRUE(isSquareProfileLoop(makeRectangularProfileLoop(0.5, 0.5).get()));
  EXPECT_FALSE(isSquareProfileLoop(makeRectangularProfileLoop(0.5, 0.25).get()));

  // An upright piece takes its side from the piece before it, and reaches back into it.
  StairsSweepInfo info;
  const PreviousTangents before{{5, 0, 0}, {5, 0, 0}};
  const Owner<CurveLoop> placed = StairsSweepPath::getTransformedProfile({info}, makeRectangularProfileLoop(1, 1).get(),
                                                                         polyline({{0, 0, 0}, {0, 0, 2}}), &before);
  EXPECT_EQ(show(placed->computeBBox()->getMin()) + show(placed->computeBBox()->getMax()), "(-0.5,-0.5,0)(0.5,0.5,0)");
  EXPECT_FALSE(placed->isCCW(zAxis));

  const Owner<CurveLoop> nose = makePolygonProfile({{0, 0}, {-0.1, 0}, {0, -0.2}});
  // The lower edge lies at -1, which is 0.8 below the given point at -0.2. With the factor 0.5 the
  // slanted side ends 0.8 x 0.5 = 0.4 out.
  EXPECT_EQ(show(StairsRailingGRepConstructionUtils::makeSlantedTreadProfileLoop(nose.get(), {0, -0.2, 0}, 1, 0.5)),
            "(0,-0.2,0)-(0.4,-1,0)-(0,-1,0)-(0,-0.2,0)");
}

TEST(ProfileSweep, APathWhoseMitresCrossIsSweptCurveByCurveAndSaysSo) {
  struct Info : StairsSweepInfo {
    Owner<CurveLoop> getProfileLoop(int, Geometry*) const override {
      return makePolygonProfile({{-0.5, 0}, {0.5, 0}, {0.5, 0.2}, {-0.5, 0.2}});
    }
    // Keeps the type that the sweep reports. It starts at 0, so the 5 expected below shows that
    // this very object was called.
    void onSweepCreated(int type, int, bool) override { warning = type; }
    int warning = 0;
  } info;
  OwnerArr<CurveLoop> path;
  // The middle piece is 0.3 long, but the profile reaches 0.5 to each side. On the inner side the
  // two mitres would need 0.5 + 0.5 = 1, so they cross.
  path.append(owned(polyline({{0, 0, 0}, {4, 0, 0}, {4, 0.3, 0}, {0, 0.3, 0}})));
  SweptBody body;
  ASSERT_EQ(sweepProfileAlongPath({info}, path, &body), ErrCode::ok);
  EXPECT_EQ(body.numSolids(), 3);
  // The three pieces are not united, so their full lengths count: 4 + 0.3 + 4 = 8.3 at a section
  // of 1 by 0.2.
  EXPECT_NEAR(body.volume(), 0.2 * 8.3, 1e-9);
  EXPECT_EQ(info.warning, 5);
}
