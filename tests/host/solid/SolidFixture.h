/*
 * Builds small solids for tests and checks the bodies that come out. Closed loops are extruded
 * straight up into prisms, and a box is a prism over a rectangle. All geometries made by the
 * fixture use its one generator, which also answers when a test asks for the id of a face by its
 * history. The checks at the end take any geometry and need no fixture.
 */
#pragma once
#include <gtest/gtest.h>

#include "Orbisk/Geometry.h"
#include "Tarvek/Vectors.h"

// A closed loop through the points, with curve ids from 1.
inline Owner<CurveLoop> polygon(const std::vector<XYZ>& points, CurveId firstId = 1) {
  auto loop = makeOwner<CurveLoop>();
  for (std::size_t i = 0; i < points.size(); ++i) {
    auto line = makeOwner<GLine>(points[i], points[(i + 1) % points.size()]);
    line->setId(firstId + static_cast<CurveId>(i));
    loop->append(std::move(line));
  }
  loop->setIsOpen(false);
  return loop;
}

inline Owner<CurveLoop> rectangle(double x0, double y0, double x1, double y1, double z = 0) {
  return polygon({{x0, y0, z}, {x1, y0, z}, {x1, y1, z}, {x0, y1, z}});
}

// In the plane of the two unit vectors, of so many arcs with ids from 11.
inline Owner<CurveLoop> circle(const XYZ& centre, double radius, const XYZ& x, const XYZ& y, int arcs = 2) {
  auto loop = makeOwner<CurveLoop>();
  for (int i = 0; i < arcs; ++i) {
    // One arc gives a single curve from 0 to twoPi, two give halves that meet at pi.
    loop->append(makeOwner<GArc>(centre, radius, x, y, twoPi * i / arcs, twoPi * (i + 1) / arcs));
    loop->last()->setId(11 + static_cast<CurveId>(i));
  }
  loop->setIsOpen(false);
  return loop;
}

inline OwnerArr<CurveLoop> only(const CurveLoop& loop) {
  OwnerArr<CurveLoop> loops;
  loops.append(loop.copy());
  return loops;
}

// Geometries that share the generator of a test.
class SolidTest : public testing::Test {
 protected:
  Owner<Geometry> empty() {
    auto geometry = makeOwner<Geometry>();
    // The geometry is handed a pointer to a member of the fixture, so it should not be used after
    // the test has ended.
    geometry->setGeomGenerator(&generator);
    return geometry;
  }
  Owner<Geometry> prism(const CurveLoop& loop, double height, int index = 0) {
    Owner<Geometry> geometry = empty();
    // The index goes into the ids, so blocks that are to be told apart after a boolean need
    // different ones.
    EXPECT_EQ(geometry->extrudeCurveLoop(loop, {0, 0, 1}, height, 55, 56, index, index, {}, ElementId(100 + index)),
              ErrCode::ok);
    return geometry;
  }
  Owner<Geometry> box(const XYZ& low, const XYZ& high, int index = 0) {
    return prism(*rectangle(low.x, low.y, high.x, high.y, low.z), high.z - low.z, index);
  }
  int idOf(const FaceHist& hist) const { return generator.getFaceId(hist); }

  LocalGeomGenerator generator;
};

inline double volumeOf(const Geometry& geometry) {
  double volume = 0;
  const Err err = geometry.computeVolume(volume);
  // An empty geometry has to report noGeometry; any other error fails the test.
  EXPECT_EQ(err, geometry.geomIsEmpty() ? ErrCode::noGeometry : ErrCode::ok);
  return volume;
}

// One sound body of that many faces, each with an id.
inline void expectBody(const Geometry& geometry, std::size_t faces, double volume, double tolerance = 1e-6) {
  EXPECT_EQ(geometry.numSolids(), 1);
  EXPECT_EQ(geometry.getFaces().size(), faces);
  EXPECT_NEAR(volumeOf(geometry), volume, tolerance);
  EXPECT_TRUE(geometry.validate());
  for (const Face* face : geometry.getFaces()) EXPECT_GT(face->getTag(), 0);
}
