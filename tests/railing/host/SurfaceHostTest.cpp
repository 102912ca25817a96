#include "Drumvel/Floor.h"
#include "Drumvel/VWall.h"
#include "Orbisk/Geometry.h"
#include "Paths.h"
#include "Terbin/SiteSurface.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Transaction.h"
#include "Velkin/Level.h"

namespace {

class SurfaceHostTest : public testing::Test {
 protected:
  // Ten feet square, with an opening in the middle.
  template <class Slab>
  Slab& addSlab(const XYZ& rise = {}) {
    OwnerArr<CurveLoop> outline;
    outline.append(owned(closedPolyline({{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}})));
    outline.append(owned(closedPolyline({{4, 4, 0}, {6, 4, 0}, {6, 6, 0}, {4, 6, 0}})));
    Slab* slab = CeilingAndFloor::create<Slab>(&document, level, outline, 1);
    slab->setSlope(rise, {});
    document.regenerate();
    return *slab;
  }
  template <class Host, class... Arguments>
  Host& add(const Arguments&... arguments) {
    const ElementId id = document.addElement(makeOwner<Host>(&document, arguments...));
    document.regenerate();
    return *document.get<Host>(id);
  }

  ADocument document;
  Transaction transaction{&document, "hosts"};
  ElementId level = document.addElement(makeOwner<Level>(&document, 20.));
};

TEST_F(SurfaceHostTest, APathSpansOpeningsAndGoesOnBeyondASlopedFloor) {
  const Floor& floor = addSlab<Floor>({0.1, 0, 0});
  EXPECT_EQ(show(layOn(floor, polyline({{1, 5, 0}, {12, 5, 0}}))), "(1,5,20.1)-(10,5,21)-(12,5,21.2)");
  EXPECT_EQ(show(layOn(floor, polyline({{0, 0, 0}, {10, 0, 0}}))), "(0,0,20)-(10,0,21)");
  layOn(floor, polyline({{20, 0, 0}, {30, 0, 0}}), ErrCode::noElevations);
  EXPECT_EQ(RailingHostHelper::create(&floor)->getHostType().kind, HostKind::Floor);
  EXPECT_EQ(RailingHostHelper::create(document.getElement(level))->getHost(), nullptr);
}

TEST_F(SurfaceHostTest, ABalusterOnAHighRoofEndsNearItsPath) {
  const auto roof = RailingHostHelper::create(&addSlab<RoofBase>({0.5, 0, 0}));
  const Owner<Geometry> body = roof->getHostGeometry();
  const auto downhill = roof->getHostElevationAtPoint({2, 2, 21.25}, {-1, 0, 0}, 0, 3, body.get());
  ASSERT_TRUE(downhill);
  EXPECT_NEAR(downhill->elevation, -0.25, 1e-9);
  EXPECT_NEAR(downhill->angle, -std::atan(0.5), 1e-9);
  const auto across = roof->getHostElevationAtPoint({2, 2, 21.25}, {0, 1, 0}, 0, 3, body.get()),
             aslant = roof->getHostElevationAtPoint({2, 2, 21.25}, {0.6, 0.8, 0}, 0, 3, body.get());
  ASSERT_TRUE(across && aslant);
  EXPECT_NEAR(across->angle, 0, 1e-9);
  EXPECT_NEAR(aslant->angle, std::atan(0.3), 1e-9);
  EXPECT_FALSE(roof->getHostElevationAtPoint({5, 5, 22.5}, {1, 0, 0}, 0, 3, body.get()));
}

TEST_F(SurfaceHostTest, APathLiesOnTheTopOfAWall) {
  const VWall& wall = add<VWall>(level, GLine({0, 0, 0}, {8, 0, 0}), 4., 1.);
  EXPECT_EQ(show(layOn(wall, polyline({{1, 0, 0}, {7, 0, 0}}))), "(1,0,24)-(7,0,24)");
  Arr<Atom> parents;
  RailingHostHelper::create(&wall)->addHostMoveParents(parents);
  EXPECT_EQ(parents, Arr<Atom>{Atom(AtomKind::curve, wall.getId())});
}

TEST_F(SurfaceHostTest, APathClimbsOverAHill) {
  const SiteSurface& hill = add<SiteSurface>(Arr<XYZ>{{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}, {5, 5, 5}});
  EXPECT_EQ(show(layOn(hill, polyline({{1, 3, 0}, {9, 3, 0}}))), "(1,3,1)-(3,3,3)-(7,3,3)-(9,3,1)");
  Geometry near;
  const CurveLoop far = polyline({{50, 0, 0}, {60, 0, 0}});
  EXPECT_EQ(RailingHostHelper::create(&hill)->getHostTopFaces(near, &far), ErrCode::ok);
  EXPECT_TRUE(near.geomIsEmpty());
}

}  // namespace
