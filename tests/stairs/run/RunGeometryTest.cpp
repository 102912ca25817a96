#include "stairs/component/StairsRunAndLandingUtils.h"

#include <gtest/gtest.h>

#include "fixtures/Loops.h"
#include "stairs/run/RunPath.h"

namespace Utils = StairsRunAndLandingUtils;
using Justifications = StairsRunLocationPathJustification;

namespace {
OwnerArr<GCurve> pathOf(CurveLoop loop) { return loop.relinquishCurves(); }

std::string show(const OwnerArr<GCurve>& path) {
  CurveLoop loop;
  for (const auto& curve : path) loop.append(curve->copy());
  return show(loop);
}

OwnerArr<GCurve> spiral(bool counterClockwise, double radius) {
  OwnerArr<GCurve> path;
  path.append(GCylindricalHelix::createForAPI({}, {1, 0, 0}, {0, 0, counterClockwise ? 1. : -1.}, radius, 0.5, 0, 3));
  return path;
}
}  // namespace

TEST(RunPath, MovesSidewaysAsAWhole) {
  OwnerArr<GCurve> corner = pathOf(polyline({{0, 0, 0}, {4, 0, 0}, {4, 4, 0}}));
  EXPECT_EQ(offsetRunPath(corner, 1e-10), ErrCode::ok);
  EXPECT_EQ(show(corner), "(0,0,0)-(4,0,0)-(4,4,0)");
  EXPECT_EQ(offsetRunPath(corner, 1), ErrCode::ok);
  EXPECT_EQ(show(corner), "(0,-1,0)-(5,-1,0)-(5,4,0)");
}

TEST(RunPath, ASpiralChangesItsRadius) {
  struct Case {
    bool counterClockwise;
    double offset, radius;
    Err result;
  };
  for (const Case& c : {Case{true, -1.5, 0.5, ErrCode::ok}, Case{true, -2, 2, ErrCode::failed},
                        Case{false, 1.5, 0.5, ErrCode::ok}, Case{false, -1, 3, ErrCode::ok}}) {
    OwnerArr<GCurve> path = spiral(c.counterClockwise, 2);
    EXPECT_EQ(offsetRunPath(path, c.offset), c.result);
    EXPECT_NEAR(static_cast<const GCylindricalHelix&>(*path[0]).getRadius(), c.radius, 1e-12);
  }
}

TEST(RunPath, StaysWhenACurveHasNoOffset) {
  // An arc of radius 1 vanishes when it moves to its centre.
  OwnerArr<GCurve> alone, chain = pathOf(polyline({{0, 0, 0}, {2, 0, 0}}));
  alone.append(levelArc({2, 1, 0}, 1, -pi / 2, 0));
  chain.append(levelArc({2, 1, 0}, 1, -pi / 2, 0));
  for (OwnerArr<GCurve>* path : {&alone, &chain}) {
    const std::string before = show(*path);
    EXPECT_EQ(offsetRunPath(*path, -1), ErrCode::failed);
    EXPECT_EQ(show(*path), before);
  }
}

TEST(RunPath, LocationLineLiesBesideTheCentreLine) {
  const std::pair<Justifications::Enum, double> cases[] = {{Justifications::Left, -2},
                                                           {Justifications::Center, 0},
                                                           {Justifications::Right, 2},
                                                           {Justifications::LeftExterior, -2.25},
                                                           {Justifications::RightExterior, 2.5}};
  for (const auto& [justification, offset] : cases) {
    EXPECT_EQ(getRunLocationLineOffsetFromCenterLine(4, 0.25, 0.5, justification), offset);
    EXPECT_EQ(getRunLocationLineOffsetFromCenterLine(0, 0.25, 0.5, justification), 0);
  }
}

TEST(RunGeometry, CountsRisersAlongAPath) {
  const GLine line(XYZ(), XYZ(5, 0, 0));
  EXPECT_EQ(Utils::computeRiserNumber(&line, 0.5, true, true), 11);
  EXPECT_EQ(Utils::computeRiserNumber(&line, 0.5, true, false), 10);
  EXPECT_EQ(Utils::computeRiserNumber(&line, 0.5, false, false), 9);
  // Treads are chords: 6 of a length of 2 go round a circle of radius 2.
  const Owner<GArc> half = levelArc({}, 2, 0, pi);
  EXPECT_EQ(Utils::computeRiserNumber(half.get(), 2, true, true), 4);
  const OwnerArr<GCurve> helix = spiral(true, 2);
  EXPECT_EQ(Utils::computeRiserNumber(helix[0].get(), 2, true, true), 4);
  EXPECT_EQ(Utils::computeRiserNumber(nullptr, 2, true, true), 0);
}

TEST(RunGeometry, ATreadLongerThanTheDiameterIsAnArc) {
  EXPECT_NEAR(Utils::getAnglePerTread(2, 2), pi / 3, 1e-12);
  EXPECT_EQ(Utils::getAnglePerTread(1, 3), 3);
  EXPECT_EQ(Utils::getAnglePerTread(0, 3), 0);
}

TEST(RunGeometry, RoundsCornersThatAreLongEnough) {
  const CurveLoop path = polyline({{0, 0, 0}, {4, 0, 0}, {4, 4, 0}, {4.5, 4, 0}});
  Owner<CurveLoop> filleted;
  EXPECT_EQ(Utils::FilletStairsPath(&path, 1, &filleted), ErrCode::ok);
  EXPECT_EQ(show(filleted), "(0,0,0)-(3,0,0)~(4,1,0)-(4,4,0)-(4.5,4,0)");
}

TEST(RunGeometry, CutsAHelixIntoArcs) {
  const OwnerArr<GCurve> path = spiral(true, 2);  // 3 radians
  const auto& helix = static_cast<const GCylindricalHelix&>(*path[0]);
  OwnerArr<GCylindricalHelix> pieces;
  const OwnerArr<GArc> arcs = Utils::cylindricalHelixToArc(&helix, 1.25, &pieces);
  ASSERT_EQ(arcs.count(), 3);
  EXPECT_NEAR(pieces[2]->getEndParam(0), 2.5, 1e-12);
  EXPECT_NEAR(pieces[2]->getEndParam(1), 3, 1e-12);
  EXPECT_EQ(Utils::cylindricalHelixToArc(&helix, 5).count(), 1);
  EXPECT_EQ(Utils::cylindricalHelixToArc(&helix, 1).count(), 3) << "a rest of nothing is no piece";
}
