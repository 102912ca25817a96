#include "solid/SolidFixture.h"

namespace {

using PrismTest = SolidTest;

TEST_F(PrismTest, NamesItsFacesByTheirKeys) {
  Owner<Geometry> tread = box({0, 0, 1}, {3, 1, 1.5}, 7);
  expectBody(*tread, 6, 1.5);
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
  loop->append(makeOwner<GArc>(XYZ(), 1, XYZ(0, 1, 0), XYZ(1, 0, 0), 0, pi));
  expectBody(*prism(*loop, 2), 4, pi);
  loop->flip();
  expectBody(*prism(*loop, 2), 4, pi);
}

TEST_F(PrismTest, CutKeepsTheSideOfTheNormal) {
  Owner<Geometry> body = box({0, 0, 0}, {1, 1, 2});
  Face* cap = nullptr;
  ASSERT_EQ(body->cutWithPlaneInPlace(Plane({0, 0, 1}, {0, 0, -1}), {.faceTag = 99}, &cap), ErrCode::ok);
  ASSERT_TRUE(cap);
  EXPECT_EQ(cap->getTag(), 99);
  expectBody(*body, 6, 1);
  EXPECT_NEAR(body->computeBBox()->getMax().z, 1, 1e-9);

  ASSERT_EQ(body->cutWithPlaneInPlace(Plane({0, 0, 3}, {0, 0, -1}), {}, &cap), ErrCode::ok);
  EXPECT_FALSE(cap);
  expectBody(*body, 6, 1);
  ASSERT_EQ(body->cutWithPlaneInPlace(Plane({0, 0, 3}, {0, 0, 1})), ErrCode::ok);
  EXPECT_TRUE(body->geomIsEmpty());
}

TEST_F(PrismTest, UnionOfFillerBlocksAndItsCommonPartWithASlopingLayer) {
  constexpr double rise = 7. / 12, depth = 11. / 12;
  OwnerArr<Geometry> blocks;
  for (int i = 0; i < 18; ++i) {
    const double top = (i + 1) * rise - 0.17;
    blocks.append(box({0, i * depth, top - 3}, {3, (i + 1) * depth, top}, i));
  }
  Owner<Geometry> filler = empty();
  ASSERT_EQ(uniteSolids(*filler, blocks), ErrCode::ok);
  expectBody(*filler, 108, 148.5);

  const XYZ normal = asUnitOrZero(XYZ(0, -rise, depth));
  Face lower(makeOwner<Plane>(XYZ(0, 0, -0.8), -normal)), upper(makeOwner<Plane>(XYZ(0, 0, 3), normal));
  lower.setTag(generator.updateForFace(nullptr, {59, 0}));
  upper.setTag(generator.updateForFace(nullptr, {58, 0}));
  Owner<Geometry> cutter = empty();
  ASSERT_EQ(cutter->extrudeCurveLoopsBetweenFaces(*rectangle(0, 0, 3, 18 * depth), {0, 0, 1}, lower, upper, 0, 0),
            ErrCode::ok);
  ASSERT_EQ(booleanSolidsAbsorbSecondOperand(*filler, *cutter, BooleanKind::Common), ErrCode::ok);
  expectBody(*filler, 74, 45.6225, 1e-4);
  const auto faces = filler->getFaces();
  EXPECT_EQ(
      std::count_if(faces.begin(), faces.end(), [&](const Face* face) { return face->getTag() == lower.getTag(); }), 1);
  EXPECT_TRUE(cutter->geomIsEmpty());
}

}  // namespace
