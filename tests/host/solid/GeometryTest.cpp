/*
 * Checks solid bodies: extruding, revolving and winding them, cutting and combining them, and
 * storing and copying them. The bodies come from small fixture helpers, and most results are
 * checked by number of faces and by a volume that can be worked out by hand. Faces are found again
 * through the keys from which their ids were made, which shows that ids survive an operation.
 * Absorbing boolean operations consume their second operand, so a test that needs an operand twice
 * copies it first. Failed operations have to leave their bodies as they were.
 */
#include "Orbisk/Edge.h"
#include "Orbisk/HiddenLines.h"
#include "Orbisk/SurfaceArea.h"
#include "Orbisk/SweptSolid.h"
#include "Orbisk/ViewCutters.h"
#include "Tarvek/ADDTable.h"
#include "Tarvek/Exceptions.h"
#include "fixtures/OpenSheet.h"
#include "host/solid/SolidFixture.h"

namespace {

using PrismTest = SolidTest;

TEST_F(PrismTest, NamesItsFacesByTheirKeys) {
  Owner<Geometry> tread = box({0, 0, 1}, {3, 1, 1.5}, 7);
  // 3 * 1 * 0.5 = 1.5.
  expectBody(*tread, 6, 1.5);
  // The key of the lower face is 55 with the number given to the box, that of the upper one 56
  // with the same number.
  const Face* lower = tread->findFace(idOf({55, 7}));
  const Face* upper = tread->findFace(idOf({56, 7}));
  ASSERT_TRUE(lower && upper);
  EXPECT_EQ(lower->evaluateAtCenterOfEnvelope()->normal, XYZ(0, 0, -1));
  EXPECT_EQ(upper->evaluateAtCenterOfEnvelope()->normal, XYZ(0, 0, 1));
  EXPECT_NEAR(upper->evaluateAtCenterOfEnvelope()->point.z, 1.5, 1e-9);
  // Curve 2 runs along y at x = 3.
  const Face* side = tread->findFace(idOf({FaceHistType::side, 2, 7}));
  ASSERT_TRUE(side);
  EXPECT_EQ(side->evaluateAtCenterOfEnvelope()->normal, XYZ(1, 0, 0));
  EXPECT_EQ(side->getMaterialId(), ElementId(107));
}

TEST_F(PrismTest, TakesLoopsOfEitherSenseWithArcs) {
  auto loop = makeOwner<CurveLoop>();
  loop->append(makeOwner<GLine>(XYZ(0, -1, 0), XYZ(0, 1, 0)));
  // The arc runs from (0, 1) through (1, 0) back to (0, -1) and closes a half disc of radius 1.
  loop->append(makeOwner<GArc>(XYZ(), 1, XYZ(0, 1, 0), XYZ(1, 0, 0), 0, pi));
  // The area of pi / 2 times the height of 2 gives pi. The four faces are two caps, the flat side
  // and the round one.
  expectBody(*prism(*loop, 2), 4, pi);
  // The loop ran clockwise and now runs counterclockwise; the body must not turn inside out.
  loop->flip();
  expectBody(*prism(*loop, 2), 4, pi);
}

// Half a ring below the plane z = x + 1, upright and lying.
TEST_F(PrismTest, VolumeBetweenRoundWallsIsExact) {
  CurveLoop halfRing;
  halfRing.append(makeOwner<GArc>(XYZ(), 2, XYZ(1, 0, 0), XYZ(0, 1, 0), -pi / 2, pi / 2));
  halfRing.append(makeOwner<GLine>(XYZ(0, 2, 0), XYZ(0, 1, 0)));
  halfRing.append(makeOwner<GArc>(XYZ(), 1, XYZ(1, 0, 0), XYZ(0, -1, 0), -pi / 2, pi / 2));
  halfRing.append(makeOwner<GLine>(XYZ(0, -1, 0), XYZ(0, -2, 0)));
  // The plane reaches z = 3 at x = 2, so a height of 4 leaves the top wholly to the cut.
  Owner<Geometry> body = prism(halfRing, 4);
  ASSERT_EQ(body->cutWithPlaneInPlace(Plane({0, 0, 1}, {1, 0, -1})), ErrCode::ok);
  for (const double angle : {0., 1.}) {
    Trf trf;
    trf.setToRotationAtPoint({5, 0, 0}, {0.6, 0.8, 0}, angle);
    ASSERT_EQ(body->transform(trf), ErrCode::ok);
    // The integral of x + 1 over the half ring: its area is 1.5 * pi, and x adds 2 / 3 * (8 - 1) =
    // 14 / 3. The second pass turns the body off the axes, which must not change the volume.
    EXPECT_NEAR(volumeOf(*body), 14. / 3 + 1.5 * pi, 1e-9);
  }
}

// A screw is cut where a round wall goes on as a straight one. The kernel finds the corner there only to half a
// millimetre, and ends the edges beside it.
TEST_F(PrismTest, PartsHaveTheVolumeOfTheWholeAlsoWhereEdgesMissTheirCorner) {
  const double radius = 15.779, inner = radius - 2, low = 39.959, angle = 0.28869, slant = 0.21836;
  const auto screw = [&] {
    Owner<Geometry> body = empty();
    const OwnerArr<CurveLoop> profile =
        only(*polygon({{radius - 0.18, 0, 40}, {radius, 0, 40}, {radius, 0, 40.599}, {radius - 0.18, 0, 40.599}}));
    // The centre lies 0.00041288 beside that of the block's arc, so the outer walls of equal
    // radius almost coincide.
    EXPECT_EQ(createHelixSolid({0.00041288, 0, 0}, {1, 0, 0}, zAxis, profile, -0.003494, 0.87263, 10.284, *body, 1, 1,
                               {}, {}),
              ErrCode::ok);
    return body;
  };
  const XYZ outwards(std::cos(angle), std::sin(angle), 0), base = zAxis * low;
  CurveLoop outline;
  // The straight wall at x = radius meets the arc at y = 0 without a kink. The screw starts just
  // before that seam, at -0.003494 radians.
  outline.append(makeOwner<GLine>(XYZ(radius, -1, low), XYZ(radius, 0, low)));
  outline.append(makeOwner<GArc>(base, radius, XYZ(1, 0, 0), XYZ(0, 1, 0), 0, angle));
  outline.append(makeOwner<GLine>(base + outwards * radius, base + outwards * inner));
  outline.append(makeOwner<GLine>(base + outwards * inner, XYZ(inner, -1, low)));
  outline.append(makeOwner<GLine>(XYZ(inner, -1, low), XYZ(radius, -1, low)));
  Owner<Geometry> block = prism(outline, 2.79);
  ASSERT_EQ(block->cutWithPlaneInPlace(Plane({radius, 0.01813, low + 0.3}, asUnitOrZero({0, 1, slant}))), ErrCode::ok);

  const Owner<Geometry> whole = screw();
  // The operations below change their first operand and absorb their second, so each gets a screw
  // and a block of its own.
  Owner<Geometry> within = screw(), rest = screw(), again = block->copy();
  ASSERT_EQ(booleanSolidsAbsorbSecondOperand(*within, *block, BooleanKind::Common), ErrCode::ok);
  ASSERT_EQ(booleanSolidsAbsorbSecondOperand(*rest, *again, BooleanKind::Difference), ErrCode::ok);
  // What lies within the block and what is left outside it must add up to the whole screw.
  EXPECT_NEAR(volumeOf(*within) + volumeOf(*rest), volumeOf(*whole), 3e-5);
}

TEST_F(PrismTest, AnEdgeWithinAFaceBoundsNoArea) {
  Owner<Geometry> slab = box({0, 0, 0}, {4, 4, 1}), keel = empty();
  auto section = polygon({{2, 1, 1}, {3, 1, 2}, {1, 1, 2}});
  // The straight upper side becomes an arc with the same ends, bulging up to z = 3.
  section->getCurveArray()[1] = GArc::create3PntArc({3, 1, 2}, {2, 1, 3}, {1, 1, 2});
  ASSERT_EQ(keel->extrudeCurveLoop(*section, {0, 1, 0}, 2, 55, 56, 0, 0, {}, {}), ErrCode::ok);
  // The keel touches the slab only along the line x = 2 at z = 1. Nothing is removed, but an edge
  // may stay within the top face, whose area must still be 4 * 4 = 16.
  ASSERT_EQ(booleanSolidsAbsorbSecondOperand(*slab, *keel, BooleanKind::Difference), ErrCode::ok);
  EXPECT_NEAR(computeTopArea(*slab), 16, 1e-9);
}

TEST_F(PrismTest, ClosesSmallGapsAndDropsCrumbsOfItsLoop) {
  // The side from (2, 1) to (2 - 5e-7, 1) is too short to become a face of its own.
  Owner<CurveLoop> loop = polygon({{0, 0, 0}, {2, 0, 0}, {2, 1, 0}, {2 - 5e-7, 1, 0}, {0, 1, 0}});
  // Shifts one side as a whole, which opens a gap of 0.0004 at both of its ends.
  loop->getCurveArray()[1]->move({0.0004, 0, 0});
  // Four sides and two caps remain. The shifted side can add up to 0.0004 * 1 * 3 = 0.0012 to the
  // volume of 6, which the tolerance allows for.
  expectBody(*prism(*loop, 3), 6, 6, 0.002);
}

TEST_F(PrismTest, CutKeepsTheSideOfTheNormal) {
  Owner<Geometry> body = box({0, 0, 0}, {1, 1, 2});
  Face* cap = nullptr;
  // The normal points down, so the half below z = 1 stays and gets a new face with the given tag
  // on top.
  ASSERT_EQ(body->cutWithPlaneInPlace(Plane({0, 0, 1}, {0, 0, -1}), {.faceTag = 99}, &cap), ErrCode::ok);
  ASSERT_TRUE(cap);
  EXPECT_EQ(cap->getTag(), 99);
  expectBody(*body, 6, 1);
  EXPECT_NEAR(body->computeBBox()->getMax().z, 1, 1e-9);

  // The plane misses the body, which lies on the side that is kept. The call succeeds and resets
  // cap to null.
  ASSERT_EQ(body->cutWithPlaneInPlace(Plane({0, 0, 3}, {0, 0, -1}), {}, &cap), ErrCode::ok);
  EXPECT_FALSE(cap);
  expectBody(*body, 6, 1);
  // Now the whole body is on the side that goes. An empty result counts as success too.
  ASSERT_EQ(body->cutWithPlaneInPlace(Plane({0, 0, 3}, {0, 0, 1})), ErrCode::ok);
  EXPECT_TRUE(body->geomIsEmpty());
}

TEST_F(PrismTest, UnionOfFillerBlocksAndItsCommonPartWithASlopingLayer) {
  constexpr double rise = 7. / 12, depth = 11. / 12;
  OwnerArr<Geometry> blocks;
  for (int i = 0; i < 18; ++i) {
    const double top = (i + 1) * rise - 0.17;
    // Each block is 3 high and one rise above the block before it, so neighbours share only part
    // of their touching sides.
    blocks.append(box({0, i * depth, top - 3}, {3, (i + 1) * depth, top}, i));
  }
  Owner<Geometry> filler = empty();
  ASSERT_EQ(uniteSolids(*filler, blocks), ErrCode::ok);
  // 18 * 3 * 3 * 11 / 12 = 148.5. Each block still accounts for 6 faces: two sides, top and
  // bottom, and the open parts of front and back.
  expectBody(*filler, 108, 148.5);

  const XYZ normal = asUnitOrZero(XYZ(0, -rise, depth));
  // Two parallel planes with the slope of the stairs bound the layer. The upper one passes above
  // all the blocks, so only the lower one cuts them.
  Face lower(makeOwner<Plane>(XYZ(0, 0, -0.8), -normal)), upper(makeOwner<Plane>(XYZ(0, 0, 3), normal));
  lower.setTag(generator.updateForFace(nullptr, {59, 0}));
  upper.setTag(generator.updateForFace(nullptr, {58, 0}));
  Owner<Geometry> cutter = empty();
  ASSERT_EQ(cutter->extrudeCurveLoopsBetweenFaces(*rectangle(0, 0, 3, 18 * depth), {0, 0, 1}, lower, upper, 0, 0),
            ErrCode::ok);
  ASSERT_EQ(booleanSolidsAbsorbSecondOperand(*filler, *cutter, BooleanKind::Common), ErrCode::ok);
  // On average a block reaches 0.92167 above the lower plane, so the volume is 18 * 3 * 11 / 12 *
  // 0.92167 = 45.6225. The faces are 36 sides, 18 tops, 18 fronts, one back and one bottom.
  expectBody(*filler, 74, 45.6225, 1e-4);
  const auto faces = filler->getFaces();
  // The bottoms of the 18 blocks lie on one plane and must have become one face with the tag of
  // that plane.
  EXPECT_EQ(
      std::count_if(faces.begin(), faces.end(), [&](const Face* face) { return face->getTag() == lower.getTag(); }), 1);
  EXPECT_TRUE(cutter->geomIsEmpty());
}

TEST_F(PrismTest, FaceOnARuledSurfaceBecomesAColumn) {
  // Twisted: one side rises, the other one is level.
  const GLine a({0, 0, 0}, {4, 0, 1}), b({0, 2, 0}, {4, 2, 0});
  Owner<Geometry> column = empty();
  const FaceHist hist{112, 0};
  Face* face = column->acquireFace(makeOwner<Face>(createRuledSurf(a, b)), &hist);
  const Owner<CurveLoop> bounds = polygon({{0, 0, 0}, {4, 0, 1}, {4, 2, 0}, {0, 2, 0}});
  // The face gets its loop here, so the edges can be tagged only afterwards.
  ASSERT_EQ(face->projectCurveLoopOnto(*bounds), ErrCode::ok);
  for (int i = 0; i < 4; ++i)
    face->getFirstLoopForWrite()->getCurve(i)->setTag(generator.updateForEdge(nullptr, {71, i, 0}));
  ASSERT_EQ(column->extrudeOpenShell(zAxis, 3, 0), ErrCode::ok);
  // The shell moves straight up by 3, so the twist does not matter: the plan of 4 * 2 times 3
  // gives 24.
  expectBody(*column, 6, 24);
  EXPECT_TRUE(column->findFace(idOf(hist)));
  // The side faces take their keys from the tags of the edges they rise from.
  EXPECT_TRUE(column->findFace(idOf({FaceHistType::side, generator.updateForEdge(nullptr, {71, 2, 0}), 0})));
  // The clip covers 2 * 1 of the plan and reaches beyond the column above and below, which leaves
  // 2 * 1 * 3 = 6.
  Owner<Geometry> clip = box({1, 0.5, -1}, {3, 1.5, 9});
  ASSERT_EQ(booleanSolidsAbsorbSecondOperand(*column, *clip, BooleanKind::Common), ErrCode::ok);
  expectBody(*column, 6, 6);
}

TEST_F(PrismTest, SurvivesStoringAndCopying) {
  Owner<Geometry> body = box({0, 0, 0}, {1, 2, 3}, 4);
  // A loose face beside the solid. It adds a seventh face and raises the extent to z = 5, but has
  // no volume.
  body->addFace(*rectangle(0, 0, 1, 1, 5))->setTag(88);
  hideEdgesBetweenTangentFaces(*body, nullptr, 2);  // all of them
  LoadContext context;
  Owner<AObject> loaded = loadObject(storeObject(*body), context);
  Owner<Geometry> copied = body->copy();
  // Moved only after storing and copying, so a copy that shared its shape with the body would show
  // up 100 too high.
  ASSERT_EQ(body->move({0, 0, 100}), ErrCode::ok);
  for (Geometry* again : {as<Geometry>(loaded.get()), copied.get()}) {
    ASSERT_TRUE(again);
    EXPECT_NEAR(volumeOf(*again), 6, 1e-9);
    EXPECT_NEAR(again->computeBBox()->getMax().z, 5, 1e-9);
    EXPECT_EQ(again->getFaces().size(), 7u);
    const Face* upper = again->findFace(idOf({56, 4}));
    ASSERT_TRUE(upper);
    EXPECT_NEAR(upper->evaluateAtCenterOfEnvelope()->point.z, 3, 1e-9);
    EXPECT_EQ(again->findFace(88)->getEdgeLoops().count(), 1);
    for (const Edge* edge : again->getAllEdges()) EXPECT_EQ(edge->getVisibleType(), VisibleType::Hidden);
  }
}

TEST_F(PrismTest, CopyUnderAGeneratorRemembersTheSource) {
  const Owner<Geometry> body = box({0, 0, 0}, {1, 1, 1});
  LocalGeomGenerator other;
  const Owner<Geometry> copy = body->copy(&other, 0, 3);
  const int upper = idOf({56, 0});
  // The key in the new generator names the id of the source face and the number 3 passed to copy.
  EXPECT_TRUE(copy->findFace(other.getFaceId({FaceHistType::copyOf, upper, 3})));
}

TEST_F(PrismTest, TouchingBodiesOfOneGeometryCanBeCombined) {
  Owner<Geometry> treads = box({0, 0, 0}, {1, 1, 1}, 1), next = box({1, 0, 0}, {2, 1, 1}, 2);
  // The contents are put side by side, not united: two solids with 12 faces, although the cubes
  // touch at x = 1.
  treads->transferContent(*next);
  EXPECT_TRUE(next->geomIsEmpty());
  EXPECT_EQ(treads->numSolids(), 2);
  EXPECT_EQ(treads->getFaces().size(), 12u);
  const Owner<Geometry> across = box({0.5, -1, 0.5}, {1.5, 2, 2}, 3);
  ASSERT_EQ(booleanSolidsCopySecondOperand(*treads, *across, BooleanKind::Difference), ErrCode::ok);
  // The cutter takes 0.5 * 1 * 0.5 from each cube, so 2 - 2 * 0.25 = 1.5 is left.
  EXPECT_NEAR(volumeOf(*treads), 1.5, 1e-9);
  EXPECT_EQ(splitGeometryComponents(*treads).count(), 2);
  for (const Face* face : treads->getFaces()) EXPECT_GT(face->getTag(), 0);
}

// The kernel alone loses the slab.
TEST_F(PrismTest, AUnionOfNeighboursThatMissEachOtherByAHairHoldsThemAll) {
  constexpr double hair = 1e-6;
  // The skewed side overlaps the next block by a sliver at most 1e-6 wide.
  Owner<Geometry> slab = prism(*polygon({{0, 0, 5}, {3, 0, 5}, {3, 3, 5}, {-hair, 3, 5}}), 1, 1);
  OwnerArr<Geometry> others;
  others.append(prism(*polygon({{-1, hair, 4.5}, {0, 0, 4.5}, {0, 3, 4.5}, {-1, 3, 4.5}}), 1, 2));
  others.append(box({0, 3, 5.5}, {3, 4, 6.5}, 3));
  ASSERT_EQ(uniteSolids(*slab, others), ErrCode::ok);
  // 3 * 3 * 1 for the slab and 3 for each neighbour. The slivers are far below the tolerance.
  EXPECT_NEAR(volumeOf(*slab), 15, 1e-4);
}

TEST_F(PrismTest, ADamagedStoredSolidIsRefused) {
  Owner<Geometry> body = box({0, 0, 0}, {1, 2, 3});
  hideEdgesBetweenTangentFaces(*body, nullptr, 2);
  const StoredObject sound = storeObject(*body);
  const auto expectRefused = [&](const char* field, const std::function<void(StoredValue::List&)>& damage) {
    // Each damage starts from a sound copy, so one fault at a time has to be noticed.
    StoredObject stored = sound;
    damage(std::get<StoredValue::List>(fieldOf(std::get<StoredObject>(fieldOf(stored, "m_solid").data), field).data));
    LoadContext context;
    EXPECT_THROW(loadObject(stored, context), CorruptDataException) << field;
  };
  for (const char* field : {"m_faces", "m_edges"}) {
    // One entry too few and one too many: the lists have to match the shape exactly.
    expectRefused(field, [](auto& list) { list.pop_back(); });
    expectRefused(field, [](auto& list) { list.push_back(StoredValue(list[0])); });
  }
  // Flips a single bit in every seventh entry. The bit moves with the position, for example bit 7
  // at entry 7 and bit 4 at entry 28.
  for (std::size_t at = 0; at < 200; at += 7)
    expectRefused("m_shape", [&](auto& list) { list[at].data = list[at].whole() ^ (1 << at % 24); });
}

TEST_F(PrismTest, TheSameBodyTwiceIsTwoBodies) {
  Owner<Geometry> both = box({0, 0, 0}, {1, 1, 1});
  ASSERT_EQ(both->addCopyOfGeometry(*both->copy(), 1), ErrCode::ok);
  // Both bodies lie in the same place. Their 12 edges each must not be merged, not even by
  // copying.
  EXPECT_EQ(both->copy()->getAllEdges().size(), 24u);
  const OwnerArr<Geometry> parts = splitGeometryComponents(*both);
  ASSERT_EQ(parts.count(), 2);
  // The faces of the added body are known by keys that name their source face and the number 1.
  EXPECT_TRUE(parts[1]->findFace(idOf({FaceHistType::copyOf, idOf({56, 0}), 1})));
}

TEST_F(PrismTest, TouchingBodiesKeepTheirIdsThroughACut) {
  Owner<Geometry> row = empty();
  // The boxes reach from 0 to 1, 1 to 4 and 4 to 9, so they touch and have the widths 1, 3 and 5.
  for (int i = 0; i < 3; ++i) row->transferContent(*box({i * i + 0., 0, 0}, {(i + 1.) * (i + 1), 1, 2}, i));
  ASSERT_EQ(row->cutWithPlaneInPlace(Plane({0, 0, 1}, zAxis), {.faceTag = 99}), ErrCode::ok);
  // The upper half is kept, 9 * 1 * 1.
  EXPECT_NEAR(volumeOf(*row), 9, 1e-9);
  const OwnerArr<Geometry> parts = splitGeometryComponents(*row);
  ASSERT_EQ(parts.count(), 3);
  for (int i = 0; i < 3; ++i) {
    const Geometry& part = *parts[static_cast<std::size_t>(i)];
    // The different widths tell the parts apart: part i has the volume 2 * i + 1, which also shows
    // that the order is kept.
    expectBody(part, 6, 2 * i + 1);
    const Face* top = part.findFace(idOf({56, i}));
    ASSERT_TRUE(top);
    EXPECT_NEAR(top->computeBBox().getMin().z, 2, 1e-9);
  }
}

TEST_F(PrismTest, PlanesThatMeetOrCrossGiveAWedge) {
  // The slope is z = y / 12, which meets the floor along y = 0.
  Face floor(makeOwner<Plane>(XYZ(), -zAxis)), slope(makeOwner<Plane>(XYZ(), XYZ(0, -1, 12)));
  floor.setTag(90);
  slope.setTag(91);
  const std::pair<Owner<CurveLoop>, double> cases[] = {
      {rectangle(0, 0, 3, 12), 18}, {rectangle(0, -2, 3, 12), 18}, {polygon({{0, 0, 0}, {3, 12, 0}, {0, 12, 0}}), 12}};
  for (const auto& [outline, volume] : cases) {
    Owner<Geometry> ramp = empty();
    ASSERT_EQ(ramp->extrudeCurveLoopsBetweenFaces(*outline, zAxis, floor, slope, 0, 0), ErrCode::ok);
    expectBody(*ramp, 5, volume);
    EXPECT_EQ(ramp->findFace(90)->evaluateAtCenterOfEnvelope()->normal, -zAxis);
  }
}

TEST_F(PrismTest, AnEmptySlotForAFaceOrAnEdgeIsRefusedWhileLoading) {
  Owner<Geometry> body = box({0, 0, 0}, {1, 2, 3});
  hideEdgesBetweenTangentFaces(*body, nullptr, 2);  // gives the edges data to store
  for (const char* field : {"m_faces", "m_edges"}) {
    StoredObject stored = storeObject(*body);
    auto& solid = std::get<StoredObject>(fieldOf(stored, "m_solid").data);
    std::get<StoredValue::List>(fieldOf(solid, field).data).at(1) = {};
    LoadContext context;
    EXPECT_THROW(loadObject(stored, context), CorruptDataException) << field;
  }
}

TEST_F(PrismTest, FailureLeavesTheBodiesAsTheyWere) {
  Owner<Geometry> body = box({0, 0, 0}, {1, 1, 1});
  // The third corner lies above the others, so the loop is not flat.
  EXPECT_NE(
      body->extrudeCurveLoop(*polygon({{0, 0, 0}, {1, 0, 0}, {1, 1, 1}, {0, 1, 0}}), zAxis, 1, -1, -1, 0, 0, {}, {}),
      ErrCode::ok);
  // Extruding within the plane of the loop would enclose no volume.
  EXPECT_NE(body->extrudeCurveLoop(*rectangle(0, 0, 1, 1), {1, 0, 0}, 1, -1, -1, 0, 0, {}, {}), ErrCode::ok);
  Trf twice;
  // Scaling is refused, as it would change the size of the body.
  twice.setToScaling(2);
  EXPECT_NE(body->transform(twice), ErrCode::ok);
  expectBody(*body, 6, 1);
  const Owner<Geometry> damaged = openSheet();
  for (BooleanKind kind : {BooleanKind::Union, BooleanKind::Difference, BooleanKind::Common}) {
    // The sheet is no closed solid. Each kind of operation has to fail without changing either
    // operand.
    EXPECT_NE(booleanSolidsCopySecondOperand(*body, *damaged, kind), ErrCode::ok);
    expectBody(*body, 6, 1);
    EXPECT_EQ(damaged->getFaces().size(), 1u);
  }
}

TEST_F(PrismTest, ProjectedLoopsSheetsAndRings) {
  const Owner<CurveLoop> sloped = polygon({{0, 0, 0}, {2, 0, 1}, {2, 1, 1}, {0, 1, 0}});
  Owner<Geometry> body = empty(), sheets = empty(), ring = empty();
  ASSERT_EQ(body->extrudeProjCurveLoops(only(*sloped), zAxis, 3, {1, 0, 0}, {0, 0, 5}, -1, -1, 0, 0, {}, {}),
            ErrCode::ok);
  // The plan of 2 * 1 times the height of 3 gives 6. The loop begins at z = 0, but the body has to
  // begin at z = 5.
  expectBody(*body, 6, 6);
  EXPECT_NEAR(body->computeBBox()->getMin().z, 5, 1e-6);
  for (const Face* face : body->getFaces()) EXPECT_TRUE(face->loopsOrientOk());

  ASSERT_EQ(sheets->extrudeShellFromCurveLoop(*rectangle(0, 0, 2, 1), zAxis, 3, 7), ErrCode::ok);
  // One sheet for each side of the rectangle and no caps. The sheets follow the order of the
  // curves, so index 1 belongs to curve 2, which is 1 long.
  EXPECT_EQ(sheets->getFaces().size(), 4u);
  EXPECT_EQ(sheets->getFaces()[1]->getTag(), idOf({FaceHistType::side, 2, 7}));
  EXPECT_NEAR(sheets->getFaces()[1]->getEdgeLoopsAsCurveLoops().at(0)->getCurveArray()[0]->approxLength(), 1, 1e-9);

  const Owner<CurveLoop> profile = polygon({{2, 0, 0}, {3, 0, 0}, {3, 0, 1}, {2, 0, 1}});
  ASSERT_EQ(createRevolvedSolid({}, {1, 0, 0}, zAxis, only(*profile), 0, pi / 2, *ring, 90, 91, {}, {}), ErrCode::ok);
  // The profile has the area 1 and its centre at radius 2.5, which travels 2.5 * pi / 2 in a
  // quarter turn.
  expectBody(*ring, 6, 5 * pi / 4);
  // The inner and outer wall and the two flat ends contain the vertical direction; top and bottom
  // do not.
  EXPECT_EQ(std::ranges::count_if(ring->getFaces(),
                                  [](const Face* face) { return face->getSurface()->isParallelToVec(zAxis); }),
            4);
}

TEST_F(PrismTest, ABoxCutterCanBeMoved) {
  Owner<GenericCutterBase> cutter = GenericBoxCutter(Outline({5, 0, 0}, {7, 2, 2})).clone();
  // The box now reaches from x = 0.5 to 2.5 and keeps half of the cube.
  cutter->transform({.origin = {-4.5, 0, 0}});
  EXPECT_NEAR(volumeOf(*cutter->cutGeometry(*box({0, 0, 0}, {1, 1, 1}))->geometry), 0.5, 1e-9);
}

TEST_F(PrismTest, AHiddenStretchOfAnEdgeIsNotSeen) {
  Owner<Geometry> body = box({0, 0, 0}, {1, 1, 1});
  const auto seenLength = [&] {
    double length = 0;
    // The result is held in the loop's own variable because its edges must stay alive while they
    // are visited.
    for (const auto lines = findVisibleParts({{body.get()}}, 0.01); const VisibleLine& line : lines->edges)
      if (line.from.z < 0.5 && line.to.z < 0.5) length += vecDist(line.from, line.to);
    return length;
  };
  EXPECT_NEAR(seenLength(), 4, 1e-6);
  for (Edge* edge : body->getAllEdges()) edge->hideStretch({0.25, 0.5});
  // A quarter of each of the four lower edges is hidden, so 4 * 0.75 = 3 remain.
  EXPECT_NEAR(seenLength(), 3, 1e-6);
}

// One side is drawn in two lines. Where the body is cut between them, there is a corner.
TEST_F(PrismTest, AHiddenEdgeIsShownWhereACutEndsItsFace) {
  const auto countHidden = [](const Geometry& body) {
    return std::ranges::count(body.getAllEdges(), VisibleType::Hidden, &Edge::getVisibleType);
  };
  const CurveLoop outline = std::move(*polygon({{0, 0, 0}, {2, 0, 0}, {4, 0, 0}, {4, 1, 0}, {0, 1, 0}}));
  Owner<Geometry> body = prism(outline, 1);
  hideEdgesBetweenTangentFaces(*body, nullptr, 0.01);
  EXPECT_EQ(countHidden(*body), 1);
  // At 3 the hidden edge at x = 2 stays in the middle of its side. At 2 the cut runs through it,
  // and it becomes a corner that must be shown.
  for (const double end : {3., 2.}) {
    Owner<Geometry> part = body->copy();
    ASSERT_EQ(booleanSolidsAbsorbSecondOperand(*part, *box({-1, -1, -1}, {end, 2, 2}), BooleanKind::Common),
              ErrCode::ok);
    // The comparison counts as 1 or 0, so one hidden edge is expected for 3 and none for 2.
    EXPECT_EQ(countHidden(*part), end == 3);
  }
}

TEST(LooseFace, WithoutLoopsIsBoundedByItsEnvelope) {
  Face face(makeOwner<Plane>());
  // The two corners stretch the envelope from (0, 0) to (2, 1), which serves as the boundary in
  // place of loops.
  for (const UV& corner : {UV{0, 0}, UV{2, 1}}) face.updateEnvelopeForPnt(corner);
  // The height of 9 is ignored as for faces with loops, and x = 2 lies exactly on the edge of the
  // envelope.
  const std::pair<XYZ, int> cases[] = {
      {{1, 0.5, 9}, WithinState::inside}, {{2, 0.5, 0}, WithinState::onBoundary}, {{3, 0.5, 0}, WithinState::outside}};
  for (const auto& [point, expected] : cases) {
    int state = -1;
    EXPECT_EQ(face.isPntWithinFace(point, 1e-6, state), ErrCode::ok);
    EXPECT_EQ(state, expected);
  }
}

}  // namespace
