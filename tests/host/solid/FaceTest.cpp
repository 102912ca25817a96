/*
 * Checks faces by themselves and then the rays and cutters that work on whole bodies. Faces are
 * built from loops, asked where points lie, split by curves, merged again and subtracted from each
 * other. The same splitting and cutting is repeated on curved sheets taken from a helical solid,
 * as those cannot be treated as flat outlines. The cutter tests compare volumes, lengths and tags
 * with values that can be worked out by hand.
 */
#include "Orbisk/Face.h"

#include "Orbisk/FaceRegions.h"
#include "Orbisk/RayHit.h"
#include "Orbisk/SweptSolid.h"
#include "Orbisk/ViewCutters.h"
#include "host/solid/SolidFixture.h"

namespace {

// Reports a failed query itself, so that callers need to compare only the state.
int stateOf(const Face& face, const XYZ& point) {
  int state = -1;
  EXPECT_EQ(face.pntxyzWithinFace(point, 1e-6, state), ErrCode::ok);
  return state;
}

TEST(Face, KnowsWherePointsLie) {
  OwnerArr<CurveLoop> loops;
  loops.append(rectangle(0, 0, 4, 4, 1));
  auto hole = makeOwner<CurveLoop>();
  hole->append(makeOwner<GArc>(XYZ(2, 2, 1), zAxis, XYZ(1, 0, 0), 1));
  loops.append(std::move(hole));
  const Owner<Face> face = createPlanarFace(loops);
  ASSERT_TRUE(face);
  // The face is a 4 by 4 square at z = 1 with a round hole of radius 1 about (2, 2). Points are
  // judged by their foot on the plane, so z = 7 does not matter. Along y = 2 the hole ends at x =
  // 3: 2.999 is outside the face, 3 on its boundary and 3.001 inside.
  const std::pair<XYZ, int> cases[] = {{{0.5, 0.5, 7}, WithinState::inside},  {{2, 2, 1}, WithinState::outside},
                                       {{2.999, 2, 1}, WithinState::outside}, {{3.001, 2, 1}, WithinState::inside},
                                       {{3, 2, 1}, WithinState::onBoundary},  {{4, 1, 0}, WithinState::onBoundary},
                                       {{4.1, 1, 0}, WithinState::outside},   {{1, 4, 1}, WithinState::onBoundary}};
  for (const auto& [point, state] : cases) EXPECT_EQ(stateOf(*face, point), state) << point.x << " " << point.y;
  // The line starts at z = 0 and reaches the face after 1. The next one goes through the middle of
  // the hole and finds nothing.
  EXPECT_NEAR(*intersectFaceWithLine(*face, GLine::unbounded({1, 1, 0}, zAxis)), 1, 1e-12);
  EXPECT_FALSE(intersectFaceWithLine(*face, GLine::unbounded({2, 2, 0}, zAxis)));
}

TEST(Face, RefusesUnfitLoops) {
  EXPECT_FALSE(createFaceByCurveLoop(*polygon({{0, 0, 0}, {1, 1, 0}, {1, 0, 0}, {0, 1, 0}})));  // crosses itself
  EXPECT_FALSE(createFaceByCurveLoop(*polygon({{0, 0, 0}, {1, 0, 0}, {1, 1, 1}, {0, 1, 0}})));  // not flat
  const Plane level({0, 0, 0}, zAxis);
  // This loop is flat, but it lies 0.1 above the plane it is given.
  EXPECT_FALSE(createFaceByCurveLoop(*rectangle(0, 0, 1, 1, 0.1), &level));
  Owner<CurveLoop> open = rectangle(0, 0, 1, 1);
  // Three sides remain, and the loop has to be marked as open to match.
  open->remove(2);
  open->setIsOpen(true);
  EXPECT_FALSE(createFaceByCurveLoop(*open));
}

// Sheets of a quarter turn from radius 3 to 4, or 1 high at radius 4, that rise by 1 a radian.
OwnerArr<Face> curvedFaces() {
  Geometry wound;
  const Owner<CurveLoop> profile = polygon({{3, 0, 0}, {4, 0, 0}, {4, 0, 1}, {3, 0, 1}});
  // A rise of pi / 2 over a turn of pi / 2 gives the slope of 1 a radian.
  EXPECT_EQ(createHelixSolid({}, {1, 0, 0}, zAxis, only(*profile), 0, pi / 2, pi / 2, wound, 1, 1, {}, {}),
            ErrCode::ok);
  wound.addExtrudedFace(*GCylindricalHelix::create({}, {1, 0, 0}, zAxis, 4, 1, 0, pi / 2), zAxis);
  OwnerArr<Face> faces;
  // The flat end faces are left out. The others are copied because wound is destroyed on return.
  for (const Face* face : wound.getFaces())
    if (!face->isPlanar()) faces.append(face->copy());
  return faces;
}

TEST(Face, CurvedOnesSplitUnderAPlanCurveAndMergeAgain) {
  OwnerArr<GCurve> cuts;
  // Passes far outside the sheets and cuts nothing, but it takes index 0, so the new edge must
  // name curve 1.
  cuts.append(makeOwner<GLine>(XYZ(20, 0, 9), XYZ(21, 0, 9)));
  // Runs above the sheets at 45 degrees, the middle of the quarter turn. Its height of 9 does not
  // matter, since it cuts in plan.
  cuts.append(makeOwner<GLine>(XYZ(0, 0, 9), XYZ(5, 5, 9)));
  for (const Owner<Face>& face : curvedFaces()) {
    const std::optional<FaceSplit> split = splitFaceByCurves(*face, cuts);
    ASSERT_TRUE(split);
    ASSERT_EQ(split->regions.count(), 2);
    ASSERT_EQ(split->newEdges.size(), 1u);
    EXPECT_EQ(split->newEdges[0].splittingCurve, 1);
    // The cut runs either from radius 3 to 4 or up a wall of height 1, so its length is 1 in both
    // cases.
    EXPECT_NEAR(split->newEdges[0].curve->approxLength(), 1, 1e-4);
    for (const Owner<Face>& region : split->regions) {
      EXPECT_EQ(region->isReversed(), face->isReversed());
      EXPECT_TRUE(region->runsCounterClockwise(*region->getFirstLoop()));
    }
    // Merging the two regions must give back the extent of the face before the split.
    const Owner<Face> whole = mergeFaces({split->regions[0].get(), split->regions[1].get()});
    ASSERT_TRUE(whole);
    EXPECT_NEAR(vecDist(whole->computeBBox().getMax(), face->computeBBox().getMax()), 0, 1e-4);
  }
}

TEST(Face, APointBesideACurvedOneFindsItsFoot) {
  for (const Owner<Face>& face : curvedFaces()) {
    const UV &low = face->getEnvelope().getMin(), &high = face->getEnvelope().getMax();
    // The fractions 0.37 and 0.61 lie off the middle, where a mirrored parameter would go
    // unnoticed.
    const SurfacePoint foot = face->evaluate({std::lerp(low.u, high.u, 0.37), std::lerp(low.v, high.v, 0.61)});
    // Moving along the normal to either side must not shift the foot, and a point on the surface
    // is its own foot.
    for (double distance : {0., 0.3, -0.3})
      EXPECT_NEAR(vecDist(face->projectPntToSurf(foot.point + foot.normal * distance).point, foot.point), 0, 1e-6);
  }
}

TEST(Face, CurvedLooseOnesAreCut) {
  for (Owner<Face>& face : curvedFaces()) {
    Geometry sheet;
    sheet.acquireFace(std::move(face))->setTag(7);
    // The side to which the normal points is kept, here the part below z = 1.2. The sheets begin
    // at z = 0 or 1 and climb by pi / 2, so the plane crosses each of them.
    ASSERT_EQ(sheet.cutWithPlaneInPlace(Plane({0, 0, 1.2}, -zAxis)), ErrCode::ok);
    ASSERT_EQ(sheet.getFaces().size(), 1u);
    EXPECT_EQ(sheet.getFaces()[0]->getTag(), 7);
    EXPECT_NEAR(sheet.computeBBox()->getMax().z, 1.2, 1e-4);
  }
}

TEST(Face, SplitsAtCurvesAndMergesAgain) {
  const Owner<Face> face = createFaceByCurveLoop(*rectangle(0, 0, 4, 2));
  OwnerArr<GCurve> cuts;
  // Both lines reach beyond the face, so they cut it right through at x = 1 and x = 3 and leave
  // three strips.
  cuts.append(makeOwner<GLine>(XYZ(1, -1, 0), XYZ(1, 3, 0)));
  cuts.append(makeOwner<GLine>(XYZ(3, -1, 0), XYZ(3, 3, 0)));
  const std::optional<FaceSplit> split = splitFaceByCurves(*face, cuts);
  ASSERT_TRUE(split);
  ASSERT_EQ(split->regions.count(), 3);
  ASSERT_EQ(split->newEdges.size(), 2u);
  for (const FaceSplit::NewEdge& edge : split->newEdges) {
    // splittingCurve is the index in cuts: 0 for the line at x = 1 and 1 for the line at x = 3.
    EXPECT_NEAR(edge.curve->getEnd(0).x, edge.splittingCurve == 0 ? 1 : 3, 1e-9);
    // The first region lies to the left of the edge.
    const XYZ middle = edge.curve->evaluate(0.5, true);
    // The up axis crossed with the direction of the edge points to its left. A step of 0.1 stays
    // within the strips, which are at least 1 wide.
    const XYZ left = vecCross(zAxis, edge.curve->unitTangent(0.5, true)) * 0.1;
    EXPECT_EQ(stateOf(*split->regions[static_cast<std::size_t>(edge.first)], middle + left), WithinState::inside);
    EXPECT_EQ(stateOf(*split->regions[static_cast<std::size_t>(edge.second)], middle - left), WithinState::inside);
  }
  std::vector<const Face*> regions;
  for (const Owner<Face>& region : split->regions) regions.push_back(region.get());
  const Owner<Face> whole = mergeFaces(regions);
  ASSERT_TRUE(whole);
  // One point from the first strip and one from the last show that the merged face covers both.
  EXPECT_EQ(stateOf(*whole, {1, 1, 0}), WithinState::inside);
  EXPECT_EQ(stateOf(*whole, {3.9, 1.9, 0}), WithinState::inside);

  OwnerArr<GCurve> miss;
  miss.append(makeOwner<GLine>(XYZ(5, -1, 0), XYZ(5, 3, 0)));
  // The face ends at x = 4, so a line at x = 5 misses it. The result is the whole face as one
  // region, not a failure.
  EXPECT_EQ(splitFaceByCurves(*face, miss)->regions.count(), 1);
}

TEST(Face, LessAnotherFaceKeepsCurveIds) {
  const Owner<Face> landing = createFaceByCurveLoop(*rectangle(0, 0, 4, 4));
  // The curves are numbered from 31. The run overlaps the landing from x = 3 to 4 and from y = 1
  // to 2.
  const Owner<Face> run = createFaceByCurveLoop(*polygon({{3, 1, 0}, {9, 1, 0}, {9, 2, 0}, {3, 2, 0}}, 31));
  OwnerArr<Face> rest;
  ASSERT_EQ(faceBoolean(*landing, *run, FaceBooleanType::Difference, rest), ErrCode::ok);
  ASSERT_EQ(rest.count(), 1);
  std::multiset<CurveId> ids;
  for (const Owner<GCurve>& curve : rest[0]->getFirstLoop()->getCurveArray()) ids.insert(curve->getId());
  // The notch cuts the landing's side at x = 4 in two, so 2 occurs twice. 31, 34 and 33 bound the
  // notch, while 32 lies at x = 9 outside the landing and leaves nothing.
  EXPECT_EQ(ids, (std::multiset<CurveId>{1, 2, 2, 3, 4, 31, 33, 34}));
}

class ViewTest : public SolidTest {};

TEST_F(ViewTest, RaysFindTheNearestFaceFromEitherSide) {
  Owner<Geometry> body = box({0, 0, 0}, {1, 1, 2});
  // A loose sheet above the solid, which rays have to find as well.
  body->addFace(*rectangle(0, 0, 1, 1, 5));
  const auto height = [&](const XYZ& origin, const XYZ& direction) {
    const auto hit = rayHitsTarget(origin, direction, *body, 1e-6);
    // No face lies at -1, so that value can stand for a miss.
    return hit ? hit->face->evaluate({hit->u, hit->v}).point.z : -1;
  };
  EXPECT_NEAR(height({0.3, 0.6, -1}, {0, 0, 1}), 0, 1e-9);
  // The start is inside the body, and its top face is hit from within.
  EXPECT_NEAR(height({0.3, 0.6, 1}, {0, 0, 1}), 2, 1e-9);
  // A start that lies on a face hits that face, not the sheet at z = 5.
  EXPECT_NEAR(height({0.3, 0.6, 2}, {0, 0, 1}), 2, 1e-9);
  EXPECT_NEAR(height({0.3, 0.6, 3}, {0, 0, 1}), 5, 1e-9);
  EXPECT_EQ(height({1.3, 0.6, 3}, {0, 0, 1}), -1);
  // Faces behind the start do not count.
  EXPECT_EQ(height({0.3, 0.6, 6}, {0, 0, 1}), -1);
}

TEST_F(ViewTest, CuttersTakeAwayTheSideOfTheNormal) {
  Owner<Geometry> body = box({0, 0, 0}, {1, 1, 2});
  // This cutter removes what lies above z = 0.5. cutWithPlaneInPlace goes the other way and keeps
  // the side of the normal.
  const GenericPlaneCutter cutter(Plane({0, 0, 0.5}, zAxis));
  const std::optional<CutGeometry> cut = cutter.cutGeometry(*body);
  ASSERT_TRUE(cut && cut->geometry);
  EXPECT_NEAR(volumeOf(*cut->geometry), 0.5, 1e-9);
  ASSERT_EQ(cut->newFaces.size(), 1u);
  EXPECT_NEAR(cut->newFaces[0]->evaluateAtCenterOfEnvelope()->point.z, 0.5, 1e-9);

  // Sheets are cut like solids.
  Geometry riser;
  riser.addExtrudedFace(GLine({0, 0, 0}, {3, 0, 0}), {0, 0, 1})->setTag(5);
  const std::optional<CutGeometry> lower = cutter.cutGeometry(riser);
  ASSERT_TRUE(lower && lower->geometry);
  ASSERT_EQ(lower->geometry->getFaces().size(), 1u);
  EXPECT_EQ(lower->geometry->getFaces()[0]->getTag(), 5);
  EXPECT_NEAR(lower->geometry->computeBBox()->getMax().z, 0.5, 1e-9);

  // A plane above the body sets allKept. One below it takes everything, which gives a result
  // without geometry and with allKept false.
  EXPECT_TRUE(GenericPlaneCutter(Plane({0, 0, 3}, zAxis)).cutGeometry(*body)->allKept);
  const std::optional<CutGeometry> gone = GenericPlaneCutter(Plane({0, 0, -1}, zAxis)).cutGeometry(*body);
  EXPECT_TRUE(gone && !gone->geometry && !gone->allKept);

  // Two faces of one side, and the plane through the hidden edge between them.
  Owner<Geometry> bar = prism(*polygon({{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {2, 1, 0}, {0, 1, 0}}), 1);
  hideEdgesBetweenTangentFaces(*bar, nullptr, 0.01);
  const auto isHidden = [](const Edge* edge) { return edge->getVisibleType() == VisibleType::Hidden; };
  ASSERT_EQ(std::ranges::count_if(bar->getAllEdges(), isHidden), 1);
  // With the half beyond x = 1 gone, the edge is a corner between the side and the cut face, so it
  // must not stay hidden.
  const std::optional<CutGeometry> half = GenericPlaneCutter(Plane({1, 0, 0}, {1, 0, 0})).cutGeometry(*bar);
  EXPECT_EQ(std::ranges::count_if(half->geometry->getAllEdges(), isHidden), 0);

  // A box cutter keeps what lies inside it: 0.5 * 0.5 * 1.5 = 0.375. Three sides of the box pass
  // through the body, hence three new faces.
  const GenericBoxCutter corner(Outline({0.5, 0.5, 0.5}, {3, 3, 3}));
  const std::optional<CutGeometry> piece = corner.cutGeometry(*body);
  EXPECT_NEAR(volumeOf(*piece->geometry), 0.375, 1e-9);
  EXPECT_EQ(piece->newFaces.size(), 3u);

  // The circle stands upright. The arc from 30 to 150 degrees lies above z = 0.5 and goes, so 240
  // degrees or 4 * pi / 3 remain, in pieces that keep the id.
  GArc circle({0, 0, 0}, {0, 1, 0}, {1, 0, 0}, 1);
  circle.setId(4);
  const OwnerArr<GCurve> pieces = cutter.cutGCurve(circle);
  double length = 0;
  for (const Owner<GCurve>& curve : pieces) {
    length += curve->exactLengthSlowlyComputed();
    EXPECT_EQ(curve->getId(), 4u);
  }
  EXPECT_NEAR(length, 4 * pi / 3, 1e-9);
}

}  // namespace
