// Our own booleans of round bodies against those of the kernel.
#include <random>
#include <set>

#include "Orbisk/SweptSolid.h"
#include "Orbisk/UprightBooleans.h"
#include "host/solid/SolidFixture.h"

namespace {

class UprightBooleansTest : public SolidTest {
 protected:
  int upTo(int highest) { return std::uniform_int_distribution(0, highest)(m_random); }

  // Between two radii, angles and heights of a coarse grid, so that walls, edges and corners often fall together. Some
  // wind upwards, some are boxes.
  SolidShapePtr randomBlock(bool mayWind) {
    const double r0 = 1 + upTo(2), r1 = r0 + 1 + upTo(1), bottom = upTo(2) * 0.5, height = 1 + upTo(1);
    const double from = upTo(3) * pi / 6, to = from + (1 + upTo(3)) * pi / 6;
    Owner<Geometry> block = empty();
    if (upTo(3) == 0) {
      block = box({r0 - 2, r0 - 3, bottom}, {r1 + 1, r1, bottom + height});
    } else {
      const double rise = mayWind ? upTo(2) * 0.5 : 0;
      OwnerArr<CurveLoop> profiles =
          only(*polygon({{r0, 0, bottom}, {r1, 0, bottom}, {r1, 0, bottom + height}, {r0, 0, bottom + height}}));
      EXPECT_EQ(createHelixSolid({}, {1, 0, 0}, zAxis, profiles, from, to, rise * (to - from), *block, 21, 21, {}, {}),
                ErrCode::ok);
    }
    block->transform(m_place);
    return block->getSolidBody().getShape();
  }

  // With these arcs on its outer side.
  SolidShapePtr ringAround(const GArc& hole, const std::vector<GArc>& outside) {
    CurveLoop outline;
    for (const GArc& arc : outside) outline.appendCopy(arc);
    outline.append(makeOwner<GLine>(outside.back().getEnd(1), hole.getEnd(1)));
    outline.appendCopy(hole);
    outline.last()->flip();
    outline.append(makeOwner<GLine>(hole.getEnd(0), outside.front().getEnd(0)));
    outline.setIsOpen(false);
    return prism(outline, 1)->getSolidBody().getShape();
  }

  static GArc arc(double radius, double from, double to, const XYZ& centre = {}) {
    return GArc(centre, radius, {1, 0, 0}, {0, 1, 0}, from, to);
  }

  // Around a hole of radius 1, over that angle. On its outer side a hair is missing at the end.
  SolidShapePtr ring(double outer, double angle, double hair = 0) {
    return ringAround(arc(1, 0, angle), {arc(outer, 0, angle - hair / outer)});
  }

  void compareWithKernel(int rounds, bool mayWind) {
    int answered = 0;
    for (int round = 0; round < rounds; ++round) {
      SCOPED_TRACE(round);
      m_place.setToRotationAtPoint({300, -100, 0}, zAxis, round);
      const auto kind = static_cast<BooleanKind>(round % 3);
      const std::vector<SolidShapePtr> first{randomBlock(mayWind)}, second{randomBlock(mayWind)};
      const std::optional<DerivedShape> own = combineUprightBodies(first, second, kind, false);
      if (!own) continue;
      ++answered;
      const std::optional<DerivedShape> kernel = combineByKernel(first, second, kind);
      ASSERT_TRUE(kernel);
      ASSERT_EQ(own->shape->numFaces() > 0, kernel->shape->numFaces() > 0);
      if (own->shape->numFaces() == 0) continue;
      EXPECT_TRUE(isValidShape(*own->shape));
      EXPECT_NEAR(*volumeOf(*own->shape), *volumeOf(*kernel->shape), 1e-5);
      EXPECT_EQ(componentsOf(own->shape).size(), componentsOf(kernel->shape).size());
      EXPECT_EQ(std::set(own->faces.begin(), own->faces.end()), std::set(kernel->faces.begin(), kernel->faces.end()));
    }
    EXPECT_GT(answered, rounds * 2 / 3);
  }

  std::mt19937 m_random{5};
  Trf m_place;
};

TEST_F(UprightBooleansTest, GiveTheKernelsBodiesAndIds) { compareWithKernel(60, false); }

// Between their ends lies a sliver, which is one cell with the strip along their sides.
TEST_F(UprightBooleansTest, EndsThatNearlyFallTogetherLeaveTheSidesApart) {
  for (const double hair : {0., 1e-6, 2e-6, 3.2e-6, 3.6e-6, 4e-6, 6e-6, 1e-5}) {
    const auto common = combineUprightBodies({ring(3.1, 1)}, {ring(3, 1, hair)}, BooleanKind::Common, false);
    ASSERT_TRUE(common) << hair;
    EXPECT_NEAR(*volumeOf(*common->shape), 4, 1e-4) << hair;
  }
}

TEST_F(UprightBooleansTest, WoundSidesMayEndAHairBesideACorner) {
  for (const double hair : {0., 1e-6, 2e-6, 3e-6, 3.6e-6, 4e-6, 6e-6, 1e-5}) {
    Owner<Geometry> wound = empty();
    OwnerArr<CurveLoop> profiles = only(*polygon({{2, 0, 0}, {2.5, 0, 0}, {2.5, 0, 0.5}, {2, 0, 0.5}}));
    ASSERT_EQ(createHelixSolid({}, {1, 0, 0}, zAxis, profiles, 0, 1, 0.5, *wound, 21, 21, {}, {}), ErrCode::ok);
    const auto common =
        combineUprightBodies({wound->getSolidBody().getShape()}, {ring(3, 1, hair)}, BooleanKind::Common, false);
    ASSERT_TRUE(common) << hair;
    EXPECT_TRUE(isValidShape(*common->shape)) << hair;
    EXPECT_NEAR(*volumeOf(*common->shape), 0.5625, 1e-5) << hair;
  }
}

// Two that were drawn on one circle, each from its own corners.
TEST_F(UprightBooleansTest, OuterSidesThatCrossAtAHairLoseNothing) {
  const SolidShapePtr ring = ringAround(arc(1, 0, 3), {arc(3, 0, 1.5), arc(3, 1.5, 3)});
  const struct {
    XYZ aside;
    double wider, longer;
  } hairs[] = {{{-1.25e-6, 3.47e-6, 0}, -2.49e-6, 1.1e-7},
               {{-1.03e-6, -2.32e-6, 0}, 1.4e-6, 1.18e-6},
               {{2.01e-6, -9.4e-7, 0}, 1.24e-6, -1.19e-6}};
  for (const auto& [aside, wider, longer] : hairs) {
    const double end = 3 + longer, radius = 3 + wider;
    const SolidShapePtr other =
        ringAround(arc(1, -0.1, end, aside), {arc(radius, -0.1, 1.45, aside), arc(radius, 1.45, end, aside)});
    const auto common = combineShapes({ring}, {other}, BooleanKind::Common, false);
    ASSERT_TRUE(common && common->shape->numFaces());
    EXPECT_NEAR(*volumeOf(*common->shape), 12, 1e-4);
  }
}

// The side of the outer one runs between the pieces of that of the inner one, which lie a hair apart.
TEST_F(UprightBooleansTest, ARingWithARingAroundItStaysWhole) {
  const XYZ aside{-1.6e-6, 1.7e-6, 0}, around{-3.2e-6, 1.9e-6, 0};
  const SolidShapePtr inner = ringAround(arc(1, 0, 3), {arc(3, 0, 1), arc(3, 1, 2, aside), arc(3, 2, 3)}),
                      outer = ringAround(arc(3 - 1.9e-6, -0.5, 3.5, around), {arc(4, -0.5, 3.5, around)});
  const auto rest = combineShapes({inner}, {outer}, BooleanKind::Difference, false);
  ASSERT_TRUE(rest && rest->shape->numFaces());
  EXPECT_NEAR(*volumeOf(*rest->shape), 12, 1e-4);
}

// Where it begins both are one in plan, but not quite.
TEST_F(UprightBooleansTest, ARoundWallMayGoOnInAFlatOneThatBeginsALittleEarlier) {
  const SolidShapePtr round = ring(3, 1);
  for (const double hair : {5e-7, 1.5e-6, 2e-6, 2.5e-6, 2.9e-6, 3.1e-6, 1e-5})
    for (const bool isRoundFirst : {false, true}) {
      const double overlap = std::sqrt(6 * hair);
      const SolidShapePtr flat = box({1, -1, 0.25}, {3, overlap, 2})->getSolidBody().getShape();
      const auto both = isRoundFirst ? combineUprightBodies({round}, {flat}, BooleanKind::Union, false)
                                     : combineUprightBodies({flat}, {round}, BooleanKind::Union, false);
      ASSERT_TRUE(both) << hair;
      EXPECT_TRUE(isValidShape(*both->shape)) << hair;
      EXPECT_NEAR(*volumeOf(*both->shape), 7.5 + 2 * overlap, 1e-4) << hair;
      const auto rest = combineUprightBodies({both->shape}, {round}, BooleanKind::Difference, false);
      ASSERT_TRUE(rest) << hair;
      EXPECT_NEAR(*volumeOf(*rest->shape), 3.5 + 2 * overlap, 1e-4) << hair;
    }
}

// Up to there the arc runs along the side but for next to nothing.
TEST_F(UprightBooleansTest, ARoundWallMayMeetAFlatOneAtNextToNoAngle) {
  for (const double lean : {-1e-6, 1e-6, 2e-6, 1e-5, 1e-3}) {
    const auto block = prism(*polygon({{1, 0, 0}, {2, 0, 0}, {2 - lean, 1, 0}, {1, 1, 0}}), 2);
    const SolidShapePtr round = ring(2, 1), flat = block->getSolidBody().getShape();
    const auto both = combineUprightBodies({round}, {flat}, BooleanKind::Union, false),
               common = combineUprightBodies({round}, {flat}, BooleanKind::Common, false);
    ASSERT_TRUE(both && common) << lean;
    EXPECT_TRUE(isValidShape(*both->shape) && isValidShape(*common->shape)) << lean;
    EXPECT_NEAR(*volumeOf(*both->shape) + *volumeOf(*common->shape), *volumeOf(*round) + *volumeOf(*flat), 1e-4)
        << lean;
  }
}

TEST_F(UprightBooleansTest, OfMoreThanHalfATurnAWallMayBeCutInTwo) {
  const auto notch = box({-0.1, 0, 0}, {0.1, 1.5, 1});
  const auto rest =
      combineUprightBodies({ring(2, 5)}, {notch->getSolidBody().getShape()}, BooleanKind::Difference, false);
  ASSERT_TRUE(rest);
  EXPECT_TRUE(isValidShape(*rest->shape));
  EXPECT_NEAR(*volumeOf(*rest->shape), 7.5 - 0.3 + std::asin(0.1) + 0.1 * std::sqrt(0.99), 1e-6);
}

// Those of the posts on it lie a hair before the wall or behind it.
TEST_F(UprightBooleansTest, AWallThatPassesManyCornersStandsOnItsOwn) {
  std::vector<SolidShapePtr> posts{ring(2, 1)};
  for (int i = 1; i < 10; ++i) {
    const double hair = i % 2 ? 9e-7 : -9e-7;
    posts.push_back(box({1. * i, 5 + hair, 1}, {i + 0.5, 5.5, 2})->getSolidBody().getShape());
  }
  const auto both =
      combineUprightBodies(posts, {box({0, 5, 0}, {10, 6, 1})->getSolidBody().getShape()}, BooleanKind::Union, false);
  ASSERT_TRUE(both);
  EXPECT_TRUE(isValidShape(*both->shape));
}

// A few: the kernel takes a second for each meeting of wound faces.
TEST_F(UprightBooleansTest, AlsoOfWoundBodies) { compareWithKernel(9, true); }

// As the underside of a winder is beside the point where its risers meet.
TEST_F(UprightBooleansTest, AFaceMayBeAllButUpright) {
  for (const double run : {0.5, 0.05, 0.005}) {
    Owner<Geometry> leaning = empty();
    ASSERT_EQ(leaning->extrudeCurveLoop(*polygon({{1.5, -1, -5}, {4, -1, -5}, {4, -1, 5}, {1.5 + run, -1, 5}}),
                                        {0, 1, 0}, 5, 55, 56, 0, 0, {}, {}),
              ErrCode::ok);
    const std::vector<SolidShapePtr> round{ring(3, 1)}, other{leaning->getSolidBody().getShape()};
    const auto common = combineUprightBodies(round, other, BooleanKind::Common, false);
    ASSERT_TRUE(common) << run;
    EXPECT_TRUE(isValidShape(*common->shape));
    EXPECT_NEAR(*volumeOf(*common->shape), *volumeOf(*combineByKernel(round, other, BooleanKind::Common)->shape), 1e-6);
  }
}

}  // namespace
