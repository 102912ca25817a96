// Stairs of random size and place: volumes must add up, bodies stay sound, and no face may lose its id.
#include <random>

#include "Orbisk/SweptSolid.h"
#include "host/solid/SolidFixture.h"

namespace {

class RandomStairsTest : public SolidTest {
 protected:
  double random(double low, double high) { return std::uniform_real_distribution(low, high)(m_random); }
  // Turns about the vertical only, since prism extrudes along z and a tilted outline would no
  // longer be square to that.
  Trf randomPlace() {
    Trf trf;
    trf.setToRotationAtPoint({}, zAxis, random(0, twoPi));
    trf.origin = {random(-1000, 1000), random(-1000, 1000), random(-100, 100)};
    return trf;
  }
  // ASSERT_EQ needs a function that returns void, and a failure leaves only this helper, not the
  // test that called it.
  static void place(CurveLoop& loop, const Trf& trf) { ASSERT_EQ(loop.transformLoop(trf), ErrCode::ok); }
  static void expectSound(const Geometry& body) {
    EXPECT_TRUE(body.validate());
    for (const Face* face : body.getFaces()) EXPECT_GT(face->getTag(), 0);
  }

  // a less b and their common part make up a; a united with b makes up both.
  void expectPartsAddUp(const Geometry& a, const Geometry& b) {
    // The boolean changes its first operand in place, so each of the three works on its own copy
    // of a.
    Owner<Geometry> less = a.copy(), common = a.copy(), both = a.copy();
    ASSERT_EQ(booleanSolidsCopySecondOperand(*less, b, BooleanKind::Difference), ErrCode::ok);
    ASSERT_EQ(booleanSolidsCopySecondOperand(*common, b, BooleanKind::Common), ErrCode::ok);
    ASSERT_EQ(booleanSolidsCopySecondOperand(*both, b, BooleanKind::Union), ErrCode::ok);
    const double whole = volumeOf(a), shared = volumeOf(*common);
    // Without a common part the sums below would hold even for bodies that never touch.
    EXPECT_GT(shared, 0);
    EXPECT_NEAR(volumeOf(*less) + shared, whole, 1e-6 * (1 + whole));
    // With a = 5, b = 20 and 2 shared, the union must be 23, as 23 + 2 = 5 + 20. The tolerance
    // grows with the volume of a but does not fall below 1e-6.
    EXPECT_NEAR(volumeOf(*both) + shared, whole + volumeOf(b), 1e-6 * (1 + whole));
    for (const Owner<Geometry>* body : {&less, &common, &both}) expectSound(**body);
  }

  std::mt19937 m_random{20};
};

TEST_F(RandomStairsTest, Straight) {
  for (int stairs = 0; stairs < 8; ++stairs) {
    SCOPED_TRACE(stairs);
    const double rise = random(0.4, 0.7), depth = random(0.8, 1.1), width = random(2, 5);
    const int steps = 2 + stairs % 4;
    const Trf trf = randomPlace();
    OwnerArr<Geometry> blocks;
    for (int i = 0; i < steps; ++i) {
      // Block i reaches from i * rise - 2 up to (i + 1) * rise, so neighbours touch along a wall 2
      // high and can unite into one solid. They do not overlap, which is why their volumes simply
      // add up below.
      Owner<CurveLoop> outline = rectangle(0, i * depth, width, (i + 1) * depth, i * rise - 2);
      place(*outline, trf);
      blocks.append(prism(*outline, 2 + rise, i));
    }
    Owner<Geometry> filler = empty();
    ASSERT_EQ(uniteSolids(*filler, blocks), ErrCode::ok);
    EXPECT_EQ(filler->numSolids(), 1);
    EXPECT_NEAR(volumeOf(*filler), steps * width * depth * (2 + rise), 1e-5);

    // A stringer, flush with the side of the filler and partly in it.
    const XYZ from = trf.transformPoint({0, 0, 0.3}), to = trf.transformPoint({0, steps * depth, 0.3 + steps * rise});
    // Before placing, along is (0, c, s) and side is (1, 0, 0), which makes down (0, -s, c). The
    // profile spanned by side and down thus stands square to the path.
    const XYZ along = asUnitOrZero(to - from), side = trf.transformVector({1, 0, 0}), down = vecCross(along, side) * -1;
    CurveLoop path;
    path.append(makeOwner<GLine>(from, to));
    OwnerArr<CurveLoop> profiles;
    profiles.append(polygon({from, from + side * 0.2, from + side * 0.2 + down, from + down}, 11));
    Owner<Geometry> stringer = empty();
    ASSERT_EQ(createSweptSolid(*stringer, path, profiles, nullptr, nullptr, {}, {}), ErrCode::ok);
    expectPartsAddUp(*stringer, *filler);
  }
}

// Our own shell between slanting planes is what the kernel's cuts leave of a longer prism.
TEST_F(RandomStairsTest, ProfilesWithArcsBetweenSlantingPlanes) {
  for (int round = 0; round < 8; ++round) {
    SCOPED_TRACE(round);
    // A moulding with a round and a hollow, or a circle of one curve.
    Owner<CurveLoop> profile = polygon({{0, 0, 0}, {0.4, 0, 0}, {0.4, 0.3, 0}, {0, 0.3, 0}});
    // The arcs keep the end points of the lines they replace, so the loop stays closed. The first
    // bulges out past x = 0.4, the second into the profile from x = 0.
    profile->getCurveArray()[1] = GArc::create3PntArc({0.4, 0, 0}, {random(0.45, 0.6), 0.15, 0}, {0.4, 0.3, 0});
    profile->getCurveArray()[3] = GArc::create3PntArc({0, 0.3, 0}, {random(0.03, 0.12), 0.15, 0}, {0, 0, 0});
    if (round % 4 == 3) profile = circle({}, 0.2, {1, 0, 0}, {0, 1, 0}, 1);
    // Odd rounds run the profile the other way round, which must make no difference to the body.
    if (round % 2) profile->flip();
    const Trf trf = randomPlace();
    place(*profile, trf);
    const auto near = [&](const XYZ& v) { return asUnitOrZero(v + XYZ(random(-0.4, 0.4), random(-0.4, 0.4), 0)); };
    // The first four rounds extrude upright and the rest aslant; the end planes slant in all of
    // them.
    const XYZ along = round < 4 ? zAxis : near(zAxis);
    // The normals point towards each other, into the part between the planes that the cuts keep.
    const Plane lower(trf.origin + along, near(zAxis)), upper(trf.origin + along * 3, near(-zAxis));
    Owner<Geometry> own = empty(), cut = empty();
    Face ends[] = {Face(lower.copy()), Face(upper.copy())};
    for (Face& end : ends) end.setTag(99);
    ASSERT_EQ(own->extrudeCurveLoopsBetweenFaces(*profile, along, ends[0], ends[1], 0, 0), ErrCode::ok);
    // The prism is 4 long and the planes pass at 1 and 3, which leaves room at both ends for their
    // slant. Only its face count and volume serve as the measure; its own tags are not checked.
    ASSERT_EQ(cut->extrudeCurveLoop(*profile, along, 4, -1, -1, 0, 0, {}, {}), ErrCode::ok);
    for (const Plane* plane : {&lower, &upper}) ASSERT_EQ(cut->cutWithPlaneInPlace(*plane), ErrCode::ok);
    expectBody(*own, cut->getFaces().size(), volumeOf(*cut), 1e-5);
  }
}

// Its riser lines pass the axis by, more or less closely.
TEST_F(RandomStairsTest, Spiral) {
  for (int stairs = 0; stairs < 12; ++stairs) {
    SCOPED_TRACE(stairs);
    const double r0 = random(0.3, 3), r1 = r0 + random(2, 4), step = random(0.2, 0.4), rise = random(0.4, 0.7);
    // At most half the inner radius, so that asin below gets no more than 0.5. Every third stair
    // has risers that point straight at the axis.
    const double aside = stairs % 3 ? random(0, r0 / 2) : 0;
    // At most 13 steps of less than 0.4 stay under 5.2 radians, so the stair never closes a full
    // turn and runs over itself.
    const int steps = 2 + stairs;
    const Trf trf = randomPlace();
    OwnerArr<Geometry> blocks;
    for (int i = 0; i < steps; ++i) {
      const XYZ centre{0, 0, i * rise - 2};
      const auto at = [&](double r, int riser) {
        // Adding asin(aside / r) puts the points for all radii on one straight line that passes
        // the axis at the distance aside. With aside = 0.5 the angle grows by 30 degrees at r = 1
        // and by about 14.5 at r = 2.
        const double angle = riser * step + std::asin(aside / r);
        return centre + XYZ(r * std::cos(angle), r * std::sin(angle), 0);
      };
      const auto arc = [&](double r, int from, int to) {
        const double middle = (i + 0.5) * step + std::asin(aside / r);
        return GArc::create3PntArc(at(r, from), centre + XYZ(r * std::cos(middle), r * std::sin(middle), 0), at(r, to));
      };
      CurveLoop outline;
      outline.append(makeOwner<GLine>(at(r0, i), at(r1, i)));
      outline.append(arc(r1, i, i + 1));
      outline.append(makeOwner<GLine>(at(r1, i + 1), at(r0, i + 1)));
      // The inner arc runs backwards, from riser i + 1 to i, to close the outline where it began.
      outline.append(arc(r0, i + 1, i));
      place(outline, trf);
      blocks.append(prism(outline, 2 + rise, i));
    }
    Owner<Geometry> filler = empty();
    ASSERT_EQ(uniteSolids(*filler, blocks), ErrCode::ok);
    EXPECT_EQ(filler->numSolids(), 1);

    // A stringer whose outer wall is that of the filler, or a waist that is wider than the filler.
    const double inner = stairs % 2 ? r1 - 0.2 : r0 - 0.1, outer = stairs % 2 ? r1 : r1 + 0.1;
    OwnerArr<CurveLoop> profiles;
    profiles.append(polygon({{inner, 0, -1}, {outer, 0, -1}, {outer, 0, 0.3}, {inner, 0, 0.3}}, 11));
    place(*profiles[0], trf);
    Owner<Geometry> wound = empty();
    // Turn and rise are those of the whole stair, so the wound body climbs at the same rate as the
    // steps and keeps cutting into them.
    ASSERT_EQ(
        createHelixSolid(trf.origin, trf.x, zAxis, profiles, 0, steps * step, steps * rise, *wound, 21, 21, {}, {}),
        ErrCode::ok);
    expectPartsAddUp(*wound, *filler);
  }
}

}  // namespace
