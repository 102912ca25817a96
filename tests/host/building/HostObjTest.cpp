/*
 * Checks that floors, roofs, walls, sweeps and site surfaces build the right bodies and keep them
 * through edits, undo, copying and loading. The fixture tests change elements inside edit(), then
 * compare boxes, volumes and faces with numbers worked out by hand. Faces are found by a ray shot
 * down from above; comparing its tag before and after a change shows whether a face kept its
 * identity. The last two tests need no document and check plan triangulation and the smallest flat
 * through a set of points on plain coordinates.
 */
#include <random>

#include "Drumvel/PointOnFaceDriver.h"
#include "Drumvel/SweepHost.h"
#include "Drumvel/VWall.h"
#include "Orbisk/RayHit.h"
#include "Terbin/SiteSurface.h"
#include "Terbin/Triangulation.h"
#include "Velkin/CurveElem.h"
#include "Velkin/Sketch.h"
#include "host/building/Building.h"

namespace {
using Hosts = Building;

// The ray starts at z = 100, so a hit at distance t lies at height 100 - t. A miss is compared as
// -100, which fails for the heights used here, and returns noGeomId.
int faceHitFromAbove(const Element& host, double x, double y, double expectedHeight) {
  const auto hit = rayHitsTarget({x, y, 100}, -zAxis, *host.getGeometry(), 1e-6);
  EXPECT_NEAR(hit ? 100 - hit->t : -100, expectedHeight, 1e-6);
  return hit ? hit->face->getTag() : noGeomId;
}

TEST_F(Hosts, AFloorFollowsEditsUndoCopyAndLoadAndKeepsItsFaces) {
  Floor* floor = nullptr;
  edit([&] { floor = addFloor(*upper); });
  ASSERT_TRUE(floor);
  EXPECT_EQ(boxOf(floor), "(0,0,9) (20,10,10)");
  // The box alone would hold 20 * 10 * 1 = 200, so the slab has to lack 16 of it.
  EXPECT_NEAR(volumeIn(floor->getGRep()), 200 - 16, 1e-6);
  const int top = faceHitFromAbove(*floor, 1, 1, 10);
  Arr<GeomRef> faces;
  EXPECT_EQ(floor->getTopOrBottomFaces(true, &faces), 0);
  EXPECT_EQ(faces, Arr<GeomRef>{GeomRef(floor->getId(), top)});

  // Level, thickness and sketch change in one edit, so the single undo below must bring back all
  // three. The underside lands at 12 - 0.5 = 11.5, and the moved sketch line takes the far side
  // from x = 20 to 25.
  edit([&] {
    upper->setElevation(12);
    floor->setCompoundStructure({0.5, invalidElementId});
    transformElements(document, {floor->getSketch()->getAllElements()[5]}, shiftBy({5, 0, 0}));
  });
  EXPECT_EQ(boxOf(floor), "(0,0,11.5) (25,10,12)");
  // x = 24 lies on the widened part, yet the tag must be the one found before the edit.
  EXPECT_EQ(faceHitFromAbove(*floor, 24, 1, 12), top);
  document.undo();
  EXPECT_EQ(boxOf(floor), "(0,0,9) (20,10,10)");

  // The copy keeps its own height above the level: 9 + 2 = 11 for the underside.
  const ElementId copy = paste(*floor, shiftBy({0, 30, 2}));
  const std::unique_ptr<ADocument> loaded = reloaded();
  EXPECT_EQ(boxOf(loaded->getElement(floor->getId())), "(0,0,9) (20,10,10)");
  EXPECT_EQ(boxOf(loaded->getElement(copy)), "(0,30,11) (20,40,12)");
  EXPECT_EQ(faceHitFromAbove(*loaded->getElement(copy), 1, 31, 12), top);

  edit([&] { document.deleteElementAndChildren(upper->getId()); });
  EXPECT_TRUE(document.all<Floor>().empty() && document.all<CurveElem>().empty());
}

TEST_F(Hosts, AnOpenOutlineMakesNoFloor) {
  edit([&] {
    OwnerArr<CurveLoop> outline;
    // Three points give two lines; the side from (5, 5) back to (0, 0) is missing.
    outline.append(owned(polyline({{0, 0, 0}, {5, 0, 0}, {5, 5, 0}})));
    EXPECT_FALSE(CeilingAndFloor::create<Floor>(&document, ground->getId(), outline, 1));
  });
  EXPECT_TRUE(document.all<Floor>().empty() && document.all<Sketch>().empty());

  Floor* floor = nullptr;
  edit([&] { floor = addFloor(*ground); });
  Transaction transaction(&document, "sketch");
  floor->getSketch()->startEditing();
  EXPECT_FALSE(floor->getSketch()->changeSketchPlane(upper->getOrCreateSketchPlaneId()));
  // While the sketch is being edited a line may go; the gap is reported when editing finishes.
  document.deleteElementAndChildren(floor->getSketch()->getAllElements()[0]);
  EXPECT_EQ(floor->getSketch()->finishEditing(), ErrCode::openLoop);
}

TEST_F(Hosts, AFloorKeepsItsOutline) {
  Floor* floor = nullptr;
  edit([&] { floor = addFloor(*upper); });
  const Arr<ElementId> lines = floor->getSketch()->getAllElements();
  Transaction transaction(&document, "delete");
  // Without startEditing the same deletion is undone by the commit, which must restore the lines
  // in their old order.
  document.deleteElementAndChildren(lines[0]);
  EXPECT_EQ(transaction.commit(), TransactionStatus::RolledBack);
  EXPECT_EQ(floor->getSketch()->getAllElements(), lines);
  EXPECT_EQ(boxOf(reloaded()->getElement(floor->getId())), "(0,0,9) (20,10,10)");
}

TEST_F(Hosts, RoofsWallsAndSweepsHaveBodiesThatTurnWithThem) {
  RoofBase* roof = nullptr;
  VWall* wall = nullptr;
  SweepHost* sweep = nullptr;
  edit([&] {
    OwnerArr<CurveLoop> outline;
    outline.append(owned(rectangle({0, 0, 0}, {8, 4, 0})));
    roof = CeilingAndFloor::create<RoofBase>(&document, upper->getId(), outline, 1);
    // The roof rises 0.5 per unit of x from the level at 10, so its top at x = 6 is 10 + 0.5 * 6 =
    // 13.
    roof->setSlope({0.5, 0, 0}, {});
    wall = add<VWall>(upper->getId(), *levelArc({}, 10, 0, pi / 2), 3., 1.);
    sweep = add<SweepHost>(upper->getId(), polyline({{0, 0, 0}, {6, 0, 0}}),
                           closedPolyline({{0, 0, 0}, {0, 1, 0}, {0, 1, 2}, {0, 0, 2}}));
  });
  // A quarter circle of radius 10 is 5 * pi long; times height 3 and thickness 1 that is 15 * pi.
  EXPECT_NEAR(volumeIn(wall->getGRep()), 15 * pi, 1e-3);
  const int top = faceHitFromAbove(*roof, 6, 1, 13);
  edit([&] {
    EXPECT_EQ(transformElements(document, {roof->getId(), wall->getId(), sweep->getId()}, quarterTurnAbout({})), 0);
    // Tilting a wall about the x axis must fail and leave it as the first turn put it, which the
    // boxes below confirm.
    EXPECT_NE(transformElements(document, {wall->getId()}, rotationAbout(GLine({}, {1, 0, 0}), 0.3)), 0);
  });
  // The quarter turn takes (6, 1) to (-1, 6); height and tag stay.
  EXPECT_EQ(faceHitFromAbove(*roof, -1, 6, 13), top);
  EXPECT_EQ(boxOf(wall), "(-10.5,0,10) (0,10.5,13)");
  EXPECT_EQ(boxOf(sweep), "(-1,0,10) (0,6,12)");
  EXPECT_EQ(boxOf(reloaded()->getElement(sweep->getId())), boxOf(sweep));
}

TEST_F(Hosts, AFrameOnAFaceGoesWithItsHost) {
  VWall* wall = nullptr;
  edit([&] { wall = add<VWall>(ground->getId(), GLine({0, 0, 0}, {10, 0, 0}), 3., 1.); });
  Pick top(wall->getId());
  PointOnFaceDriver driver;
  // A pick of the wall without a face tag is refused.
  EXPECT_NE(driver.setData(&document, top, {}), 0);
  top.pushTag(faceHitFromAbove(*wall, 2, 0, 3));
  ASSERT_EQ(driver.setData(&document, top, {2, 0, 0}), 0);

  edit([&] {
    wall->setHeight(4);
    ground->setElevation(1);
    transformElements(document, {wall->getId()}, quarterTurnAbout({10, 0, 0}));
  });
  Trf frame;
  ASSERT_TRUE(driver.getData(&document, frame));
  // A quarter turn about (10, 0) takes (2, 0) to (10, -8); elevation 1 plus height 4 gives z = 5.
  EXPECT_EQ(show(frame.origin) + show(frame.x), "(10,-8,5)(0,1,0)");
  edit([&] { document.deleteElementAndChildren(wall->getId()); });
  EXPECT_FALSE(driver.getData(&document, frame));
}

TEST_F(Hosts, TheGroundIsAMeshThroughItsPoints) {
  SiteSurface* site = nullptr;
  edit([&] {
    // The last two points share one place in plan. Four triangles, and height 1 halfway up to the
    // middle at (5, 2.5), show that the first of them, with height 2, counts.
    site = add<SiteSurface>(Arr<XYZ>{{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}, {5, 5, 2}, {5, 5, 9}});
  });
  const std::optional<GPolyMesh> mesh = site->getGPolyMesh();
  ASSERT_EQ(mesh->getFacetedTopology().triangles.size(), 4u);
  EXPECT_EQ(show(mesh->getFacetedTopology().getNormal(0)), show(asUnitOrZero({0, -2, 5})));
  const int face = faceHitFromAbove(*site, 5, 2.5, 1);

  edit([&] {
    site->addHostedRailing_(upper->getId());
    transformElements(document, {site->getId()}, Trf::concatTrf(shiftBy({0, 0, 3}), quarterTurnAbout({})));
    EXPECT_NE(document.regeneration().trace().toText().find("fired (90,"), std::string::npos);
    document.deleteElementAndChildren(upper->getId());
  });
  EXPECT_EQ(faceHitFromAbove(*reloaded()->getElement(site->getId()), -2.5, 5, 4), face);
  XYZ origin, direction;
  site->getRefOriginAndDir(origin, direction);
  EXPECT_EQ(show(origin) + show(direction), "(0,0,3)(0,1,0)");
  EXPECT_TRUE(site->getHostedRailings().empty());
}

TEST(Triangulation, CoversTheHullWithTrianglesWhoseCirclesAreEmpty) {
  std::mt19937 random(1);
  for (const double turn : {0., 0.3, pi / 2}) {
    std::vector<XYZ> points;
    // The 6 by 6 grid with spacing 2 spans 0 to 10, so the hull has area 100. The random points
    // stay below 10 and cannot enlarge it.
    for (int i = 0; i < 36; ++i) points.push_back({i % 6 * 2., i / 6 * 2., 0});
    for (int i = 0; i < 30; ++i) points.push_back({random() % 1000 / 100., random() % 1000 / 100., 0});
    for (XYZ& point : points) point = rotatePtAboutAxis(point, {}, zAxis, turn);
    const FacetedTopology mesh{points, triangulateInPlan(points)};
    double area = 0;
    for (std::size_t i = 0; i < mesh.triangles.size(); ++i) {
      const auto [a, b, c] = mesh.getCorners(i);
      area += vecCross2d(b - a, c - a) / 2;
      const Owner<GArc> circle = GArc::create3PntArc(a, b, c);
      ASSERT_TRUE(circle && mesh.getNormal(i).z > 0);
      // The tolerance admits points on the circle itself, such as the triangle's own corners or
      // the fourth corner of a grid square.
      for (const XYZ& point : points) ASSERT_GT(vecDist(point, circle->getCenter()), circle->getRadius() - 1e-6);
    }
    EXPECT_NEAR(area, 100, 1e-6);
  }
  // These points are in line in plan, though not in space.
  EXPECT_TRUE(triangulateInPlan({{0, 0, 0}, {1, 1, 0}, {2, 2, 5}}).empty());
}

TEST(AffineSpan, IsTheLeastFlatThatHoldsThePoints) {
  std::vector<XYZ> points;
  EXPECT_FALSE(findAffineSpanOfPoints(points, 1e-3));
  int dimension = 0;
  for (const XYZ& point : {XYZ(1, 1, 1), XYZ(5, 1, 1), XYZ(1, 1, 3), XYZ(1, 2, 1)}) {
    points.push_back(point);
    // The twin lies 1e-4 away, within the tolerance of 1e-3, so it must not raise the dimension.
    points.push_back(point + XYZ(0, 1e-4, 0));
    const AffineSpan span = *findAffineSpanOfPoints(points, 1e-3);
    EXPECT_EQ(span.dimension, dimension);
    // The first three points lie in the plane y = 1; its normal may point either way. The
    // increment runs after the comparison and sets up the next pass.
    if (dimension++ == 2) EXPECT_NEAR(std::abs(span.frame.z.y), 1, 1e-6);
  }
}
}  // namespace
