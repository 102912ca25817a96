#include "Lumora/CurveTools.h"
#include "Orbisk/RayHit.h"
#include "Orbisk/SolidShape.h"
#include "Orbisk/SweptSolid.h"
#include "host/solid/SolidFixture.h"

namespace {

using ScrewTest = SolidTest;

// A rectangle in the plane y = 0, beside the axis Z.
Owner<CurveLoop> upright(double r0, double r1, double z0, double z1) {
  return polygon({{r0, 0, z0}, {r1, 0, z0}, {r1, 0, z1}, {r0, 0, z1}});
}

TEST_F(ScrewTest, WoundRectangleHasTheVolumeOfItsPlan) {
  for (double rise : {0.6 * pi, 0., -0.6 * pi})
    for (double start : {0., -pi}) {
      Owner<CurveLoop> profile = upright(3, 6, 0, 1);
      for (int sense = 0; sense < 2; ++sense, profile->flip()) {
        Owner<Geometry> wound = empty();
        ASSERT_EQ(createHelixSolid({}, {1, 0, 0}, zAxis, only(*profile), start, start + pi, rise, *wound, 7, 7, {}, {}),
                  ErrCode::ok);
        expectBody(*wound, 6, 42.4115008, 1e-4);
      }
    }
}

class SweepTest : public SolidTest {
 protected:
  // 0.2 wide and 1 deep, hanging below the start of a path that sets out along x; curves 11 to 14.
  static Owner<CurveLoop> hanging(const XYZ& direction = {1, 0, 0}) {
    const XYZ along = asUnitOrZero(direction), side = asUnitOrZero(vecCross(zAxis, along)), up = vecCross(along, side);
    return polygon({side * 0.1, side * 0.1 - up, side * -0.1 - up, side * -0.1}, 11);
  }
  static void append(CurveLoop& path, Owner<GCurve> curve) {
    curve->setId(21 + static_cast<CurveId>(path.numCurves()));
    path.append(std::move(curve));
  }
  Owner<Geometry> sweep(const CurveLoop& path, Owner<CurveLoop> profile, const Surface* start = nullptr,
                        const Surface* end = nullptr) {
    OwnerArr<CurveLoop> profiles;
    profiles.append(std::move(profile));
    Owner<Geometry> body = empty();
    EXPECT_EQ(createSweptSolid(*body, path, profiles, start, end, {}, {}), ErrCode::ok);
    return body;
  }
  // Of radius 0.1, square to that direction at the origin.
  static Owner<CurveLoop> round(const XYZ& direction = {1, 0, 0}, int arcs = 2) {
    const XYZ along = asUnitOrZero(direction), side = asUnitOrZero(vecCross(zAxis, along));
    return circle({}, 0.1, side, vecCross(along, side), arcs);
  }
  // A quarter turn of radius 2 that sets out along x, to the left (1) or right (-1), rising by that much a radian.
  static Owner<GCurve> bend(const XYZ& start, double hand, double rise) {
    const XYZ centre = start + XYZ(0, 2 * hand, 0);
    if (rise == 0) return makeOwner<GArc>(centre, 2, XYZ(0, -hand, 0), XYZ(1, 0, 0), 0, pi / 2);
    return GCylindricalHelix::createForAPI(centre, {0, -hand, 0}, zAxis * hand, 2, rise, 0, pi / 2);
  }
  void expectCapOn(const Geometry& body, const FaceHist& key, const Plane& plane) {
    const Face* cap = body.findFace(idOf(key));
    ASSERT_TRUE(cap && cap->isPlanar());
    for (const Owner<GCurve>& curve : cap->getFirstLoop()->getCurveArray())
      EXPECT_NEAR(plane.projectPntToSurf(curve->evaluate(0.3, true)).distance, 0, 1e-6);
  }
  static constexpr double roundSection = 0.01 * pi;
};

// A half turn over its highest point. Between its ends a ring reaches as far as its middle line and half its thickness.
TEST_F(SweepTest, ABentRoundBarHasAnExactBox) {
  for (const double tilt : {0., 0.7, 2.5}) {
    const XYZ up(0, std::cos(tilt), std::sin(tilt)), axis(0, -std::sin(tilt), std::cos(tilt));
    CurveLoop path;
    append(path, makeOwner<GArc>(XYZ(), 2, XYZ(1, 0, 0), up, 0, pi));
    const Owner<Geometry> bar = sweep(path, circle({2, 0, 0}, 0.1, {1, 0, 0}, axis));
    const Outline box = bar->getSolidBody().getShape()->box();
    const auto reach = [](double height, double across) {
      return std::pair(std::min(2 * height, 0.) - 0.1 * std::abs(height < 0 ? 1 : across),
                       std::max(2 * height, 0.) + 0.1 * std::abs(height > 0 ? 1 : across));
    };
    const auto [minY, maxY] = reach(up.y, axis.y);
    const auto [minZ, maxZ] = reach(up.z, axis.z);
    EXPECT_LT(vecDist(box.getMin(), {-2.1, minY, minZ}), 1e-6) << "tilt " << tilt;
    EXPECT_LT(vecDist(box.getMax(), {2.1, maxY, maxZ}), 1e-6) << "tilt " << tilt;
  }
}

TEST_F(SweepTest, LineArcLineIsOneBody) {
  CurveLoop path;
  append(path, makeOwner<GLine>(XYZ(), XYZ(5, 0, 0)));
  append(path, makeOwner<GArc>(XYZ(5, 2, 0), 2, XYZ(1, 0, 0), XYZ(0, 1, 0), -pi / 2, 0));
  append(path, makeOwner<GLine>(XYZ(7, 2, 0), XYZ(7, 6, 0)));
  Owner<Geometry> body = sweep(path, hanging());
  expectBody(*body, 14, 2.428318531);
  const Face* end = body->findFace(idOf({FaceHistType::endCap, 23}));
  ASSERT_TRUE(end);
  EXPECT_EQ(end->evaluateAtCenterOfEnvelope()->normal, XYZ(0, 1, 0));
  for (int curve = 21; curve <= 23; ++curve)
    for (int side = 11; side <= 14; ++side) EXPECT_TRUE(body->findFace(idOf({FaceHistType::side, side, curve})));
}

TEST_F(SweepTest, SlopeHelixSlopeIsOneBody) {
  CurveLoop path;
  append(path, makeOwner<GLine>(XYZ(), XYZ(5, 0, 2.5)));
  append(path, GCylindricalHelix::create({5, 2, 2.5 + pi / 2}, {1, 0, 0}, zAxis, 2, 1, -pi / 2, 0));
  append(path, makeOwner<GLine>(XYZ(7, 2, 2.5 + pi / 2), XYZ(7, 6, 4.5 + pi / 2)));
  expectBody(*sweep(path, hanging({2, 0, 1})), 14, 2.71494, 1e-5);
  expectBody(*sweep(path, round({2, 0, 1})), 14, roundSection * (9 + pi) * std::sqrt(1.25), 1e-5);
}

TEST_F(SweepTest, MitresLevelCornersAndChangesOfSlope) {
  CurveLoop level;
  append(level, makeOwner<GLine>(XYZ(), XYZ(5, 0, 0)));
  append(level, makeOwner<GLine>(XYZ(5, 0, 0), XYZ(5, 4, 0)));
  expectBody(*sweep(level, hanging()), 10, 0.2 * 9);

  CurveLoop slopes;
  append(slopes, makeOwner<GLine>(XYZ(), XYZ(5, 0, 0)));
  append(slopes, makeOwner<GLine>(XYZ(5, 0, 0), XYZ(8, 0, 4)));
  // The middle of the profile runs half a foot below the path: by the tangent of half the turn longer on each side.
  expectBody(*sweep(slopes, hanging()), 10, 0.2 * (10 + 2 * 0.5 * 0.5));
}

// The top of the inner side ends in a point between the corner and the slope.
TEST_F(SweepTest, AMitreMayUseUpAnEdgeButForAHair) {
  for (const double hair : {0., 1e-7, -1e-7, 1e-5, -1e-5, -4e-4}) {
    CurveLoop path;
    append(path, makeOwner<GLine>(XYZ(), XYZ(5, 0, 0)));
    append(path, makeOwner<GLine>(XYZ(5, 0, 0), XYZ(5, 0.1 + hair, 0)));
    append(path, makeOwner<GLine>(XYZ(5, 0.1 + hair, 0), XYZ(5, 4.1, 3)));
    // Half a foot below the path, the change of slope makes both pieces longer by a third of that.
    expectBody(*sweep(path, hanging()), 14, 0.2 * (10.1 + 2 * 0.5 / 3), 1e-3);
  }
}

TEST_F(SweepTest, APathThatTurnsBackHasNoMitre) {
  for (double angle : {0., 1e-6, 1e-4, 1e-2})
    for (const XYZ& aside : {zAxis, -zAxis, XYZ(0, 1, 0)}) {
      CurveLoop path;
      append(path, makeOwner<GLine>(XYZ(), XYZ(6, 0, 0)));
      append(path,
             makeOwner<GLine>(XYZ(6, 0, 0), XYZ(6, 0, 0) + (aside * std::sin(angle) - XYZ(std::cos(angle), 0, 0)) * 4));
      Owner<Geometry> body = sweep(path, hanging());
      EXPECT_TRUE(body->validate());
      EXPECT_NEAR(volumeOf(*body), 2, 1e-6);
      EXPECT_NEAR(body->computeBBox()->getMax().x, 6, 0.011) << angle;
    }
}

TEST_F(SweepTest, EndsOnItsCapSurfaces) {
  CurveLoop path;
  append(path, makeOwner<GLine>(XYZ(), XYZ(5, 0, 0)));
  const Plane slanted({5, 0, 0}, {1, 0, 1});  // half a foot longer at the middle of the profile
  expectBody(*sweep(path, hanging(), nullptr, &slanted), 6, 0.2 * 5.5);
  const CylSurf round({7, 0, 0}, 1.5);  // lengthened to x = 5.5 on the path
  const double sagitta = 1.5 - (0.1 * std::sqrt(2.25 - 0.01) + 2.25 * std::asin(0.1 / 1.5)) / 0.2;
  expectBody(*sweep(path, hanging(), nullptr, &round), 6, 0.2 * (5.5 + sagitta), 1e-5);

  CurveLoop wound;
  append(wound, GCylindricalHelix::create({}, {1, 0, 0}, zAxis, 3, 0.5, 0, pi));
  // Past the natural end, at z = pi/2, and before it.
  for (double z : {0.5 * pi + 0.2, 0.5 * pi - 0.4}) {
    const Plane level({0, 0, z}, zAxis);
    Owner<CurveLoop> profile = polygon({{2.9, 0, 0}, {3.1, 0, 0}, {3.1, 0, -1}, {2.9, 0, -1}}, 11);
    Owner<Geometry> body = sweep(wound, std::move(profile), nullptr, &level);
    EXPECT_EQ(body->numSolids(), 1);
    EXPECT_EQ(body->getFaces().size(), 6u);
    EXPECT_TRUE(body->validate());
    EXPECT_NEAR(body->computeBBox()->getMax().z, z, 1e-5);
  }
}

// Also on the edges of its top, which are as exact as 1e-6, on those of a cut, and where they begin on a face.
TEST_F(SweepTest, UprightRaysMeetEachTurnOfABodyThatWindsOverItself) {
  for (const double hand : {1., -1.}) {
    CurveLoop path;
    append(path, GCylindricalHelix::createForAPI({}, {1, 0, 0}, zAxis * hand, 3, 0.5, 0, 3.5 * pi));
    Owner<Geometry> body = sweep(path, polygon({{2.9, 0, 0}, {3.1, 0, 0}, {3.1, 0, -1}, {2.9, 0, -1}}, 11));
    const auto heightOf = [&](const XYZ& origin, const XYZ& direction) {
      const auto hit = rayHitsTarget(origin, direction, *body, 1e-6);
      return hit ? origin.z + hit->t * direction.z : HUGE_VAL;
    };
    const double lower = 0.25 * pi, upper = 1.25 * pi;
    for (const double radius : {2.9 - 5e-7, 2.9001, 3., 3.0999, 3.1 + 5e-7}) {
      const XYZ place(0, radius * hand, 0);
      EXPECT_NEAR(heightOf(atHeight(place, 9), -zAxis), upper, 1e-5) << radius;
      EXPECT_NEAR(heightOf(atHeight(place, upper), -zAxis), upper, 1e-5) << radius;
      EXPECT_NEAR(heightOf(atHeight(place, 2), -zAxis), lower, 1e-5) << radius;
      EXPECT_NEAR(heightOf(atHeight(place, 2), zAxis), upper - 1, 1e-5) << radius;
      EXPECT_NEAR(heightOf(atHeight(place, -2), zAxis), lower - 1, 1e-5) << radius;
      EXPECT_EQ(heightOf(atHeight(place, 9), zAxis), HUGE_VAL) << radius;
    }

    const Owner<Geometry> gap = box({-0.5, 3 * hand - 1, 2.5}, {0.5, 3 * hand + 1, 5});
    ASSERT_EQ(booleanSolidsCopySecondOperand(*body, *gap, BooleanKind::Difference), ErrCode::ok);
    for (const double x : {-0.501, -0.5, -0.499, 0., 0.499, 0.5, 0.501}) {
      const double top = (std::abs(x) < 0.5 ? lower : upper) - 0.5 * std::asin(x / 3);
      EXPECT_NEAR(heightOf({x, std::sqrt(9 - x * x) * hand, 9}, -zAxis), top, 1e-5) << x;
    }
  }
}

// The one side of the body is too short for a face.
TEST_F(SweepTest, EndsOnSurfacesThatMeetAtItsSide) {
  const Plane start({}, asUnitOrZero(XYZ(-1, 1, 0)));
  const CylSurf end({-4.9 + 5e-7, 0.1, 0}, 5);
  CurveLoop path;
  append(path, makeOwner<GLine>(XYZ(), XYZ(0.099, 0, 0)));
  Owner<CurveLoop> profile = hanging();
  for (int sense = 0; sense < 2; ++sense, profile->flip())
    expectBody(*sweep(path, profile->copy(), &start, &end), 5, 0.0197333, 1e-6);
}

// As a riser does between the round sides of its run; one of the two senses is cut by the kernel.
TEST_F(SweepTest, EndsOnTwoCylinders) {
  const CylSurf inner({-2, 0, 0}, 2), outer({-2, 0, 0}, 5);
  CurveLoop path;
  append(path, makeOwner<GLine>(XYZ(), XYZ(3, 0, 0)));
  Owner<CurveLoop> profile = hanging();
  for (int sense = 0; sense < 2; ++sense, profile->flip()) {
    Owner<Geometry> body = sweep(path, profile->copy(), &inner, &outer);
    expectBody(*body, 6, 0.60010006, 1e-7);
    const auto boxOf = [&](const FaceHist& key) { return body->findFace(idOf(key))->computeBBox(); };
    EXPECT_NEAR(boxOf({FaceHistType::startCap, 21}).getMax().x, 0, 1e-6);
    EXPECT_NEAR(boxOf({FaceHistType::endCap, 21}).getMax().x, 3, 1e-6);
    EXPECT_NEAR(boxOf({FaceHistType::side, 11, 21}).getMin().y, 0.1, 1e-6);
    EXPECT_NEAR(boxOf({FaceHistType::side, 12, 21}).getMax().z, -1, 1e-6);
    EXPECT_NEAR(boxOf({FaceHistType::side, 13, 21}).getMax().y, -0.1, 1e-6);
    EXPECT_NEAR(boxOf({FaceHistType::side, 14, 21}).getMin().z, 0, 1e-6);
  }
}

TEST_F(SweepTest, SewShellReplacesAnEndAndRepeatsLaterChanges) {
  CurveLoop path;
  append(path, makeOwner<GLine>(XYZ(), XYZ(4, 0, 3)));
  Owner<Geometry> body = sweep(path, hanging({4, 0, 3}));
  const int startId = idOf({FaceHistType::startCap, 21}), endId = idOf({FaceHistType::endCap, 21});
  ASSERT_EQ(body->cutWithPlaneInPlace(Plane({3, 0, 0}, {-1, 0, 0}), {.faceTag = 77}), ErrCode::ok);
  body->findFace(startId)->setMaterialId(ElementId(5));
  const double before = volumeOf(*body);

  const Face level(makeOwner<Plane>(XYZ(0, 0, -1), zAxis));
  std::vector<Face*> ends;
  LocalGeomGenerator laterStep;
  body->setGeomGenerator(&laterStep);
  ASSERT_EQ(SewShell(*body, {&level}, {body->findFace(startId)}, &ends), ErrCode::ok);
  ASSERT_EQ(ends.size(), 1u);
  EXPECT_EQ(ends[0]->getTag(), startId);
  EXPECT_EQ(ends[0]->getMaterialId(), ElementId(5));
  EXPECT_NEAR(std::abs(ends[0]->evaluateAtCenterOfEnvelope()->normal.z), 1, 1e-9);
  EXPECT_NEAR(body->computeBBox()->getMin().z, -1, 1e-9);
  EXPECT_NEAR(body->computeBBox()->getMax().x, 3, 1e-9);
  EXPECT_TRUE(body->findFace(77));
  EXPECT_GT(volumeOf(*body), before);
  EXPECT_TRUE(body->validate());
  FaceHist same;
  EXPECT_EQ(laterStep.getFaceHistForId(startId, same), ErrCode::ok);
  EXPECT_EQ(same, (FaceHist{FaceHistType::sameAs, startId}));

  // The far end fell to the cut: there is nothing to replace.
  EXPECT_FALSE(body->findFace(endId));
  EXPECT_EQ(SewShell(*body, {&level}, {}), ErrCode::failed);
  Owner<Geometry> block = box({0, 0, 0}, {1, 1, 1});
  EXPECT_EQ(SewShell(*block, {&level}, {block->getFaces()[0]}), ErrCode::failed);
  expectBody(*block, 6, 1);
}

TEST_F(SweepTest, ClosedPathsAreRingsWithoutCaps) {
  CurveLoop square, round;
  const XYZ corners[] = {{0, 0, 0}, {4, 0, 0}, {4, 3, 0}, {0, 3, 0}};
  for (int i = 0; i < 4; ++i) append(square, makeOwner<GLine>(corners[i], corners[(i + 1) % 4]));
  square.setIsOpen(false);
  expectBody(*sweep(square, hanging()), 16, 0.2 * 14);
  append(round, makeOwner<GArc>(XYZ(0, 2, 0), zAxis, XYZ(0, -1, 0), 2));
  round.setIsOpen(false);
  expectBody(*sweep(round, hanging()), 4, 0.2 * 4 * pi);
}

TEST_F(SweepTest, ClimbingAndTurningAtOnceGivesTwoBodiesOnTheMitrePlane) {
  CurveLoop path;
  append(path, makeOwner<GLine>(XYZ(), XYZ(4, 0, 2)));
  append(path, makeOwner<GLine>(XYZ(4, 0, 2), XYZ(4, 4, 4)));
  const Owner<Geometry> body = sweep(path, hanging({4, 0, 2}));
  EXPECT_EQ(body->numSolids(), 2);
  EXPECT_EQ(body->getFaces().size(), 12u);
  EXPECT_TRUE(body->validate());
  for (const FaceHist& cap : {FaceHist{1, 21}, FaceHist{2, 21}, FaceHist{1, 22}, FaceHist{2, 22}})
    EXPECT_TRUE(body->findFace(idOf(cap)));
}

TEST_F(SweepTest, RoundRails) {
  const auto rail = [] {
    auto circle = makeOwner<CurveLoop>();
    append(*circle, makeOwner<GArc>(XYZ(), 0.1, XYZ(0, 1, 0), XYZ(0, 0, 1), 0, pi));
    append(*circle, makeOwner<GArc>(XYZ(), 0.1, XYZ(0, 1, 0), XYZ(0, 0, 1), pi, twoPi));
    circle->setIsOpen(false);
    return circle;
  };
  const double section = 0.01 * pi;
  CurveLoop corner;
  append(corner, makeOwner<GLine>(XYZ(), XYZ(3, 0, 0)));
  append(corner, makeOwner<GLine>(XYZ(3, 0, 0), XYZ(3, 2, 0)));
  expectBody(*sweep(corner, rail()), 6, 5 * section, 1e-5);

  // A gooseneck: level, round a vertical arc, upright.
  CurveLoop neck;
  append(neck, makeOwner<GLine>(XYZ(), XYZ(3, 0, 0)));
  append(neck, makeOwner<GArc>(XYZ(3, 0, 0.5), 0.5, XYZ(0, 0, -1), XYZ(1, 0, 0), 0, pi / 2));
  append(neck, makeOwner<GLine>(XYZ(3.5, 0, 0.5), XYZ(3.5, 0, 2)));
  expectBody(*sweep(neck, rail()), 8, (4.5 + pi / 4) * section, 1e-5);

  // On a slope an arc of the plan is an ellipse. The upright section moves 4 feet ahead in plan.
  CurveLoop slope;
  append(slope, projectCurve(Plane({0, 0, 0}, {-0.3, 0, 1}), GArc({0, 4, 0}, 4, {0, -1, 0}, {1, 0, 0}, 0, 1)));
  const Owner<Geometry> bent = sweep(slope, rail());
  expectBody(*bent, 6, 4 * section, 1e-5);  // a side for each quarter of the circle, as on a helix
}

// The body between two planes is what plane cuts leave of a longer one.
TEST_F(SweepTest, SlantingCapsOnArcsAndHelices) {
  int count = 0;
  for (double hand : {1., -1.})
    for (double rise : {0., 1., -1.})
      for (const XYZ& lean : {XYZ(0, 0, 0.5), XYZ(0.3, 0.3, -0.4)}) {
        const bool isRound = ++count % 3 == 0;
        SCOPED_TRACE(count);
        CurveLoop path, longer;
        append(path, bend({}, hand, rise));
        append(longer, path.first()->copy());
        const Owner<CurveLoop> profile = isRound ? round({2, 0, rise}) : hanging({2, 0, rise});
        const GCurve& curve = *path.first();
        const Plane start(curve.evaluate(0.4), curve.unitTangent(0.4) + lean);
        const Plane end(curve.evaluate(1.2), -curve.unitTangent(1.2) + lean);
        path.first()->boundCurve(0, 1.1);
        Owner<Geometry> body = sweep(path, profile->copy(), &start, &end), cut = sweep(longer, profile->copy());
        for (const Plane* plane : {&start, &end}) ASSERT_EQ(cut->cutWithPlaneInPlace(*plane), ErrCode::ok);
        expectBody(*body, cut->getFaces().size(), volumeOf(*cut), 2e-5);
        expectCapOn(*body, {FaceHistType::startCap, 21}, start);
        expectCapOn(*body, {FaceHistType::endCap, 21}, end);
      }
}

TEST_F(SweepTest, CornersFromALineIntoABendEndOnTheMitrePlane) {
  for (double rise : {0., 1.})
    for (bool isRound : {false, true}) {
      CurveLoop path;
      append(path, makeOwner<GLine>(XYZ(), XYZ(3, 1, 0)));
      append(path, bend({3, 1, 0}, 1, rise));
      Owner<Geometry> body = sweep(path, isRound ? round({3, 1, 0}) : hanging({3, 1, 0}));
      EXPECT_EQ(body->numSolids(), 2);
      EXPECT_TRUE(body->validate());
      const Plane mitre({3, 1, 0}, asUnitOrZero({3, 1, 0}) + asUnitOrZero({2, 0, rise}));
      expectCapOn(*body, {FaceHistType::endCap, 21}, mitre);
      expectCapOn(*body, {FaceHistType::startCap, 22}, mitre);
      if (isRound) {
        EXPECT_NEAR(volumeOf(*body), roundSection * (std::sqrt(10) + std::hypot(2, rise) * pi / 2), 1e-4);
      }
      const Face elsewhere(makeOwner<Plane>(XYZ(2, 0, 0), XYZ(1, 0, 0)));
      EXPECT_EQ(SewShell(*body, {&elsewhere}, {body->findFace(idOf({FaceHistType::endCap, 21}))}), ErrCode::failed);
    }
}

TEST_F(SweepTest, SewShellStandsAHelicalStringerOnTheFloor) {
  CurveLoop path;
  append(path, bend({}, -1, 1));
  Owner<Geometry> body = sweep(path, polygon({{0, 0.1, 0}, {0, 0.1, -1}, {0, -0.1, -1}, {0, -0.1, 0}}));
  const Plane floor({0, 0, -0.25}, zAxis);
  const Face target(floor.copy());
  ASSERT_EQ(SewShell(*body, {&target}, {body->findFace(idOf({FaceHistType::startCap, 21}))}), ErrCode::ok);
  // The middle of the profile starts a quarter of a radian later.
  expectBody(*body, 6, 0.2 * 2 * (pi / 2 - 0.25), 1e-5);
  expectCapOn(*body, {FaceHistType::startCap, 21}, floor);
}

TEST_F(SweepTest, AnArcOnASlopeTakesCapsAndTangentNeighbours) {
  const Plane slope({}, {-0.3, 0, 1});
  CurveLoop path;
  append(path, makeOwner<GLine>(XYZ(), XYZ(3, 0, 0.9)));
  append(path, projectCurve(slope, *bend({3, 0, 0}, 1, 0)));
  append(path, makeOwner<GLine>(XYZ(5, 2, 1.5), XYZ(5, 4, 1.5)));
  double length = 0;
  for (const Owner<GCurve>& curve : path.getCurveArray()) length += curve->exactLengthSlowlyComputed();
  expectBody(*sweep(path, round({1, 0, 0.3}, 4)), 14, roundSection * length, 1e-5);
  const Owner<Geometry> board = sweep(path, hanging({1, 0, 0.3}));
  EXPECT_EQ(board->numSolids(), 1);
  EXPECT_NEAR(board->findFace(idOf({FaceHistType::endCap, 23}))->computeBBox().getMin().z, 0.5, 1e-6);

  path.remove(2);
  const Plane upright({5, 2, 0}, {0.4, 1, 0});
  const Owner<Geometry> capped = sweep(path, round({1, 0, 0.3}, 4), nullptr, &upright);
  expectBody(*capped, 10, roundSection * (length - 2), 2e-4);
  expectCapOn(*capped, {FaceHistType::endCap, 22}, upright);
}

TEST_F(SweepTest, AFilletThatClimbsAndTurnsIsABodyOfItsOwn) {
  const XYZ corner(4, 0, 2), end(4, 4, 4);
  Owner<GArc> fillet = std::move(createArcTangent2Lines({}, corner, end, 1.5)->arc);
  const XYZ from = fillet->getEnd(0), to = fillet->getEnd(1);
  const double length = vecLength(from) + fillet->approxLength() + vecDist(to, end);
  CurveLoop path;
  append(path, makeOwner<GLine>(XYZ(), from));
  append(path, std::move(fillet));
  append(path, makeOwner<GLine>(to, end));
  const Owner<Geometry> body =
      sweep(path, polygon({{-0.05, 0.1, 0.1}, {0.05, 0.1, -0.1}, {0.05, -0.1, -0.1}, {-0.05, -0.1, 0.1}}));
  EXPECT_EQ(body->numSolids(), 2);
  EXPECT_TRUE(body->validate());
  EXPECT_NEAR(volumeOf(*body), 0.2 * std::hypot(0.1, 0.2) * length, 1e-6);
}

TEST_F(SweepTest, ClosesGapsAndFollowsJumps) {
  for (double gap : {1e-5, 4e-4, 0.5})
    for (bool bends : {false, true}) {
      CurveLoop path;
      append(path, makeOwner<GLine>(XYZ(), XYZ(3, 0, 0)));
      append(path, bends ? bend({3, 0, gap}, 1, 0) : makeOwner<GLine>(XYZ(3, 0, gap), XYZ(3 + pi, 0, gap)));
      const Owner<Geometry> body = sweep(path, hanging());
      EXPECT_EQ(body->numSolids(), gap < vertexTolerance ? 1 : 2);
      EXPECT_TRUE(body->validate());
      EXPECT_NEAR(volumeOf(*body), 0.2 * (3 + pi), 1e-6);
      EXPECT_NEAR(body->findFace(idOf({FaceHistType::endCap, 22}))->computeBBox().getMax().z, gap, vertexTolerance);
    }
}

TEST_F(SweepTest, AnUprightProfileRunsFromASlopeIntoAHelix) {
  CurveLoop path;
  append(path, makeOwner<GLine>(XYZ(), XYZ(4, 0, 2)));
  append(path, bend({4, 0, 2}, 1, 1));
  const Plane upright({}, {1, 0, 0});
  expectBody(*sweep(path, hanging(), &upright), 10, 0.2 * (4 + pi), 1e-5);
}

TEST_F(SweepTest, RefusesProfilesThatGiveNoBody) {
  Owner<CurveLoop> bowTie = polygon({{0, 0, 0}, {0, 0.3, -1}, {0, 0.3, 0}, {0, 0, -0.5}}), open = hanging();
  open->remove(3);
  Owner<CurveLoop> overTheAxis = polygon({{0, 0, 0}, {0, 3, 0}, {0, 3, 1}, {0, 0, 1}});
  for (int kind = 0; kind < 3; ++kind) {
    CurveLoop path;
    append(path, kind ? bend({}, 1, kind - 1) : makeOwner<GLine>(XYZ(), XYZ(3, 0, 0)));
    for (const CurveLoop* profile : {bowTie.get(), open.get(), kind ? overTheAxis.get() : open.get()}) {
      Geometry body;
      EXPECT_NE(createSweptSolid(body, path, only(*profile), nullptr, nullptr, {}, {}), ErrCode::ok);
      EXPECT_TRUE(body.geomIsEmpty());
    }
  }
}

// The bend is hardly wider than the rail, so the plane at its end passes through what is to stay.
TEST_F(SweepTest, RefusesAnEndThatWouldDivideTheBody) {
  const double radius = 1. / 12, rise = 0.01770447;
  CurveLoop path;
  append(path,
         GCurve::fromFormula(CurveType::CylindricalHelix, {}, zAxis * rise, {0, radius, 0}, {radius, 0, 0}, 0, pi / 2));
  const XYZ up = asUnitOrZero(vecCross(path.first()->unitTangent(0, true), {0, 1, 0}));
  const Owner<CurveLoop> profile = circle(XYZ(0, radius, 0) - up * 0.075, 0.075, {0, 1, 0}, up, 4);
  const Plane start({0, radius, 0}, {0.994527041, 0, 0.104479497}),
      end({radius, 0, rise * pi / 2}, {0, -0.964903569, 0.262604461});
  Geometry body;
  EXPECT_NE(createSweptSolid(body, path, only(*profile), &start, &end, {}, {}), ErrCode::ok);
  EXPECT_TRUE(body.geomIsEmpty());
}

TEST_F(SweepTest, TheMitreOfARoundRailIsNoTangentEdge) {
  CurveLoop corner;
  append(corner, makeOwner<GLine>(XYZ(), XYZ(3, 0, 0)));
  append(corner, makeOwner<GLine>(XYZ(3, 0, 0), XYZ(3, 2, 0)));
  for (int arcs : {1, 2}) {
    Owner<Geometry> rail = sweep(corner, round({1, 0, 0}, arcs));
    expectBody(*rail, 2 + 2 * static_cast<std::size_t>(arcs), 5 * roundSection, 1e-5);
    hideEdgesBetweenTangentFaces(*rail, nullptr, 0.0017453292519943279);
    for (const Edge* edge : rail->getAllEdges())
      EXPECT_EQ(edge->getVisibleType() == VisibleType::Hidden, edge->convertToCrv()->curveType() == CurveType::Line);
  }
}

TEST_F(SweepTest, HelixSolidsCountTheirHeightFromAngleZero) {
  // From angle 1 to 3 with a rise of 4: the profile of height 1 starts at 2 and ends at 6.
  for (double up : {1., -1.}) {
    OwnerArr<CurveLoop> profiles;
    profiles.append(upright(3, 4, 0, 1));
    Owner<Geometry> body = empty();
    ASSERT_EQ(createHelixSolid({0, 0, 0}, {1, 0, 0}, {0, 0, up}, profiles, 1, 3, 4, *body, 31, 32, {}, {}),
              ErrCode::ok);
    expectBody(*body, 6, 7, 1e-5);
    const Face *start = body->findFace(idOf({FaceHistType::startCap, 31})),
               *end = body->findFace(idOf({FaceHistType::endCap, 32}));
    ASSERT_TRUE(start && end);
    const auto box = [](const Face& face) { return face.computeBBox(); };
    EXPECT_NEAR(box(*start).getMin().z, 2 * up, 1e-6);
    EXPECT_NEAR(box(*end).getMin().z, 6 * up, 1e-6);
    const XYZ middle = (box(*start).getMin() + box(*start).getMax()) / 2;
    EXPECT_NEAR(std::atan2(middle.y, middle.x), up, 1e-6);
  }
}

TEST_F(SweepTest, HidesEdgesBetweenTangentFacesAlsoAfterAnEndChanged) {
  CurveLoop path;
  append(path, makeOwner<GLine>(XYZ(), XYZ(5, 0, 0)));
  append(path, makeOwner<GArc>(XYZ(5, 2, 0), 2, XYZ(1, 0, 0), XYZ(0, 1, 0), -pi / 2, 0));
  Owner<Geometry> body = sweep(path, hanging());
  hideEdgesBetweenTangentFaces(*body, nullptr, 0.0017453292519943279);
  const auto expectFourHidden = [&] {
    int hidden = 0;
    for (const Edge* edge : body->getAllEdges()) {
      if (edge->getVisibleType() != VisibleType::Hidden) continue;
      ++hidden;
      EXPECT_NEAR(edge->getEnd(0).x, 5, 1e-6);
      EXPECT_EQ(edge->numFaces(), 2);
    }
    EXPECT_EQ(hidden, 4);
  };
  expectFourHidden();
  const Face slanted(makeOwner<Plane>(XYZ(0.5, 0, 0), XYZ(1, 0, 1)));
  ASSERT_EQ(SewShell(*body, {&slanted}, {body->findFace(idOf({FaceHistType::startCap, 21}))}), ErrCode::ok);
  expectFourHidden();
}

}  // namespace
