#include "solid/SolidFixture.h"

namespace {

using ScrewTest = SolidTest;

// A rectangle in the plane y = 0, beside the axis Z.
Owner<CurveLoop> upright(double r0, double r1, double z0, double z1) {
  return polygon({{r0, 0, z0}, {r1, 0, z0}, {r1, 0, z1}, {r0, 0, z1}});
}

TEST_F(ScrewTest, WoundRectangleHasTheVolumeOfItsPlan) {
  const SolidKeys keys{{1, 7}, {2, 7}, 7};
  for (double rise : {0.6, 0., -0.6})
    for (const Screw& screw : {Screw{{}, 0, pi, rise}, Screw{{}, -pi, 0, rise}}) {
      Owner<Geometry> wound = empty();
      Owner<CurveLoop> profile = upright(3, 6, 0, 1);
      ASSERT_EQ(wound->takeSolid(buildScrew(*profile, screw, keys), {}, {}), ErrCode::ok);
      expectBody(*wound, 6, 42.4115008, 1e-4);
      profile->flip();
      Owner<Geometry> again = empty();
      ASSERT_EQ(again->takeSolid(buildScrew(*profile, screw, keys), {}, {}), ErrCode::ok);
      expectBody(*again, 6, 42.4115008, 1e-4);
    }
}

}  // namespace
