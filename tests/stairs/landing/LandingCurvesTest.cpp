#include "stairs/landing/LandingCurves.h"

#include <gtest/gtest.h>

#include <random>

#include "stairs/landing/PlanRay.h"
#include "stairs/landing/RunsAtLanding.h"

namespace {
// The previous run comes up along x = 0 and ends at y = 0; runs are 4 ft wide where nothing else is said.
RunAtLanding arriving(double width = 4) { return straightRun({0, -9, 0}, {0, 0, 0}, width); }

struct Expected {
  LandingCase landing;
  LandingType type;
  std::string left, right, path;
};

std::vector<Expected> landings() {
  std::vector<Expected> cases;
  cases.push_back({{"straight on", arriving(), straightRun({0, 3, 0}, {0, 9, 0}, 4)},
                   LandingType::Simple,
                   "(-2,0,0)-(-2,3,0)",
                   "(2,0,0)-(2,3,0)",
                   "(0,0,0)-(0,3,0)"});
  cases.push_back({{"half a width to the right", arriving(), straightRun({2, 3, 0}, {2, 9, 0}, 4)},
                   LandingType::Simple,
                   "(-2,0,0)-(-2,3,0)-(0,3,0)",
                   "(2,0,0)-(4,0,0)-(4,3,0)",
                   "(0,0,0)-(0,1.5,0)-(2,1.5,0)-(2,3,0)"});
  cases.push_back({{"wider on the left", arriving(), straightRun({-1, 3, 0}, {-1, 9, 0}, 6)},
                   LandingType::Simple,
                   "(-2,0,0)-(-4,0,0)-(-4,3,0)",
                   "(2,0,0)-(2,3,0)",
                   "(0,0,0)-(-1,3,0)"});
  cases.push_back({{"around a corner", arriving(), straightRun({-6, 4, 0}, {-9, 4, 0}, 4)},
                   LandingType::LShape,
                   "(-2,0,0)-(-2,2,0)-(-6,2,0)",
                   "(2,0,0)-(2,6,0)-(-6,6,0)",
                   "(0,0,0)-(0,4,0)-(-6,4,0)"});
  cases.push_back({{"runs that touch at the inner corner", arriving(), straightRun({-2, 2, 0}, {-9, 2, 0}, 4)},
                   LandingType::LShape,
                   "",
                   "(2,0,0)-(2,4,0)-(-2,4,0)",
                   "(0,0,0)-(0,2,0)-(-2,2,0)"});
  cases.push_back({{"a corner too near to the run", arriving(), straightRun({-2.04, 3, 0}, {-9, 3, 0}, 4)},
                   LandingType::LShape,
                   "(-2,0,0)-(-2.04,1,0)",
                   "(2,0,0)-(2,5,0)-(-2.04,5,0)",
                   "(0,0,0)-(0,3,0)-(-2.04,3,0)"});
  constexpr double halfInch = 0.5 / 12;
  cases.push_back({{"a corner half an inch from the runs", arriving(),
                    straightRun({-2 - halfInch, 2 + halfInch, 0}, {-9, 2 + halfInch, 0}, 4)},
                   LandingType::LShape,
                   "(-2,0,0)-(-2,0.0417,0)-(-2.0417,0.0417,0)",
                   "(2,0,0)-(2,4.0417,0)-(-2.0417,4.0417,0)",
                   "(0,0,0)-(0,2.0417,0)-(-2.0417,2.0417,0)"});
  cases.push_back({{"back on the right", arriving(), straightRun({6, 0, 0}, {6, -9, 0}, 4)},
                   LandingType::UShape,
                   "(-2,0,0)-(-2,4,0)-(8,4,0)-(8,0,0)",
                   "(2,0,0)-(4,0,0)",
                   "(0,0,0)-(0,2,0)-(6,2,0)-(6,0,0)"});
  cases.push_back({{"back, starting farther ahead", arriving(), straightRun({6, 1, 0}, {6, -9, 0}, 4)},
                   LandingType::UShape,
                   "(-2,0,0)-(-2,5,0)-(8,5,0)-(8,1,0)",
                   "(2,0,0)-(2,1,0)-(4,1,0)",
                   "(0,0,0)-(0,3,0)-(6,3,0)-(6,1,0)"});
  cases.push_back({{"back, starting short of it, narrower", arriving(), straightRun({6, -1, 0}, {6, -9, 0}, 3)},
                   LandingType::UShape,
                   "(-2,0,0)-(-2,3,0)-(7.5,3,0)-(7.5,-1,0)",
                   "(2,0,0)-(4.5,0,0)-(4.5,-1,0)",
                   "(0,0,0)-(0,1.5,0)-(6,1.5,0)-(6,-1,0)"});
  cases.push_back(
      {{"back, starting ahead of the run's corner", arriving(), straightRun({3.7, 1, 0}, {10.9, -4.4, 0}, 4)},
       LandingType::UShape,
       "(-2,0,0)-(-2,4,0)-(3.0333,4,0)-(4.9,2.6,0)",
       "(2,0,0)-(2.5,-0.6,0)",
       "(0,0,0)-(0,2,0)-(2.7667,1.7,0)-(3.7,1,0)"});
  cases.push_back({{"around a sharp corner, for the next run is narrower", arriving(),
                    straightRun({2.75, 1.7, 0}, {11.45, -0.63, 0}, 3)},
                   LandingType::LShape,
                   "(-2,0,0)-(-2,4.525,0)-(3.138,3.1489,0)",
                   "(2,0,0)-(2,0.348,0)-(2.362,0.2511,0)",
                   "(0,0,0)-(0,2.4365,0)-(2.75,1.7,0)"});
  cases.push_back({{"on one circle", curvedRun(10, -60, 0, 4), curvedRun(10, 90, 150, 4)},
                   LandingType::Arc,
                   "(8,0,0)~(0,8,0)",
                   "(12,0,0)~(0,12,0)",
                   "(10,0,0)~(0,10,0)"});
  cases.push_back({{"edges that stand off", arriving(), straightRun({0, 3, 0}, {0, 9, 0}, 4), {{0.5, 0.5}, {1, 1}}},
                   LandingType::Simple,
                   "(-2.5,0,0)-(-2.5,3,0)",
                   "(3,0,0)-(3,3,0)",
                   "(0,0,0)-(0,3,0)"});
  cases.push_back({{"wider on both sides", arriving(), straightRun({0, 3, 0}, {0, 9, 0}, 6)},
                   LandingType::Simple,
                   "(-2,0,0)-(-3,0,0)-(-3,3,0)",
                   "(2,0,0)-(3,0,0)-(3,3,0)",
                   "(0,0,0)-(0,3,0)"});
  return cases;
}

TEST(LandingCurves, EdgesAndPath) {
  for (const Expected& expected : landings()) {
    SCOPED_TRACE(expected.landing.name);
    const auto landing = expected.landing.landing();
    ASSERT_TRUE(landing);
    EXPECT_EQ(landing->getLandingType(), expected.type);
    EXPECT_EQ(show(landing->getLeftBoundaryCurves()), expected.left);
    EXPECT_EQ(show(landing->getRightBoundaryCurves()), expected.right);
    EXPECT_EQ(show(landing->getLandingPath()), expected.path);

    const CurveLoop& boundary = *landing->getLandingBoundary();
    EXPECT_TRUE(boundary.isValid() && boundary.isCCW() && !boundary.isOpen());
    EXPECT_EQ(boundary.numCurves(), landing->getLeftBoundaryCurveNumber() + landing->getRightBoundaryCurveNumber() + 2);
  }
}

TEST(LandingCurves, BoundaryRunsDownTheLeftSide) {
  const auto landing = landings()[3].landing.landing();
  EXPECT_EQ(show(landing->getLandingBoundary()), "(-6,2,0)-(-2,2,0)-(-2,0,0)-(2,0,0)-(2,6,0)-(-6,6,0)-(-6,2,0)");
  for (int i = 0; i < 6; ++i) EXPECT_EQ(landing->getLandingBoundary()->getCurve(i)->getId(), static_cast<CurveId>(i));
}

RunAtLanding moved(RunAtLanding run, const Trf& trf) {
  EXPECT_FALSE(run.centerLine->transform(trf));
  return run;
}

void expectSameEnds(const GCurve& curve, const XYZ& start, const XYZ& end) {
  EXPECT_LT(vecDist(curve.getEnd(0), start) + vecDist(curve.getEnd(1), end), 1e-6);
}

// The curves are the images of the original ones, in the same order.
void expectImages(const OwnerArr<GCurve>& images, const OwnerArr<GCurve>& curves, const Trf& trf) {
  ASSERT_EQ(images.size(), curves.size());
  for (std::size_t i = 0; i < curves.size(); ++i)
    expectSameEnds(*images[i], trf.transformPoint(curves[i]->getEnd(0)), trf.transformPoint(curves[i]->getEnd(1)));
}

TEST(LandingCurves, FollowsMovesTurnsAndMirrors) {
  std::vector<Expected> cases = landings();
  // Runs whose ends are not parallel.
  for (const double turn : {30., 89., 91., 120., 150., 170.}) {
    const XYZ direction{std::sin(turn * pi / 180), std::cos(turn * pi / 180), 0}, start{10, 6, 0};
    cases.push_back({{"askew", arriving(), straightRun(start, start + direction * 7, 5)}, {}, {}, {}, {}});
    // They have their inner corner in common.
    const XYZ touching = XYZ(2, 0, 0) + vecCross(zAxis, direction) * 1.5;
    cases.push_back({{"touching", arriving(), straightRun(touching, touching + direction * 7, 3)}, {}, {}, {}, {}});
  }
  std::mt19937 random(7);
  std::uniform_real_distribution<double> angle(0, twoPi), distance(-100, 100);
  for (int round = 0; round < 20; ++round) {
    Trf turn, shift, trf;
    turn.setToRotation(zAxis, angle(random));
    shift.setToTranslation({distance(random), distance(random), 0});
    trf = Trf::concatTrf(shift, turn);
    const bool mirrored = round % 2;
    if (mirrored) {
      Trf mirror;
      mirror.setToMirror({}, {1, 0, 0});
      trf = Trf::concatTrf(trf, mirror);
    }
    for (const Expected& expected : cases) {
      const LandingCase& original = expected.landing;
      SCOPED_TRACE(original.name + std::string(mirrored ? ", mirrored" : ""));
      LandingCase copy{original.name, moved(original.previous, trf), moved(original.current, trf), original.offsets};
      if (mirrored) std::swap(copy.offsets.left, copy.offsets.right);
      const auto before = original.landing(), after = LandingCurves::create(copy.params(mirrored));
      ASSERT_TRUE(before);
      ASSERT_TRUE(after);
      EXPECT_EQ(after->getLandingType(), before->getLandingType());
      const auto &left = after->getLeftBoundaryCurves(), &right = after->getRightBoundaryCurves();
      expectImages(mirrored ? right : left, before->getLeftBoundaryCurves(), trf);
      expectImages(mirrored ? left : right, before->getRightBoundaryCurves(), trf);
      expectImages(after->getLandingPathCurves(), before->getLandingPathCurves(), trf);

      // The numbers of the boundary curves go with the curves.
      for (const auto& curve : before->getLandingBoundary()->getCurveArray()) {
        const auto& images = after->getLandingBoundary()->getCurveArray();
        const auto image = std::find_if(images.begin(), images.end(),
                                        [&](const auto& other) { return other->getId() == curve->getId(); });
        ASSERT_NE(image, images.end());
        const XYZ start = trf.transformPoint(curve->getEnd(0)), end = trf.transformPoint(curve->getEnd(1));
        expectSameEnds(**image, mirrored ? end : start, mirrored ? start : end);
      }
    }
  }
}

TEST(LandingCurves, TypeByTheTurnOfTheWalk) {
  const std::pair<double, LandingType> turns[] = {{0.05, LandingType::Simple},   {0.15, LandingType::LShape},
                                                  {90.05, LandingType::LShape},  {90.2, LandingType::UShape},
                                                  {180.05, LandingType::UShape}, {269.95, LandingType::LShape},
                                                  {269.8, LandingType::UShape},  {359.95, LandingType::Simple}};
  for (const auto& [degrees, type] : turns) {
    Trf turn;
    turn.setToRotation(zAxis, degrees * pi / 180);
    const auto end = [&](const XYZ& at, const Trf& trf) {
      const XYZ ahead = trf.transformVector({0, 1, 0}), right = trf.transformVector({1, 0, 0});
      return RunEndRecord{{at - right, at + right}, {ahead, ahead}};
    };
    const auto ends = RunEndInfo::create(end({}, Trf()), end({degrees < 180 ? -9. : 9., 5, 0}, turn), 2);
    const auto landing = LandingCurves::create(*ends, nullptr, nullptr, nullptr, nullptr);
    ASSERT_TRUE(landing) << degrees;
    EXPECT_EQ(landing->getLandingType(), type) << degrees;
  }
}

// Steps that are too short for a curve are accidents of drawing.
TEST(LandingCurves, RunsThatAreOffByAHair) {
  const PlanRay slanted{{6, std::sqrt(12), 0}, {std::sqrt(0.75), -0.5, 0}};
  const XYZ obtuse{std::sin(91.35 * pi / 180), std::cos(91.35 * pi / 180), 0};
  const PlanRay touching{XYZ(2, 0, 0) + vecCross(zAxis, obtuse) * 2, obtuse};
  const PlanRay passing{touching.at(3), vecCross(zAxis, obtuse)};
  // It starts in line with the end, and moves so that both runs come to lie farther from the other one's end line.
  const auto turningSharply = [](double degrees, double well, double width, double off) {
    const XYZ ahead{std::sin(degrees * pi / 180), std::cos(degrees * pi / 180), 0};
    const XYZ corner = XYZ(2 + well, 0, 0) + asUnitOrZero(XYZ(0, 1, 0) - ahead) * off;
    const XYZ start = corner + vecCross(zAxis, ahead) * (width / 2);
    return straightRun(start, start + ahead * 9, width);
  };
  const XYZ slight{std::sin(10 * pi / 180), std::cos(10 * pi / 180), 0};
  const PlanRay bending{XYZ(2, 0, 0) + vecCross(zAxis, slight) * 2, slight};
  const XYZ opening{std::sin(0.2 * pi / 180), -std::cos(0.2 * pi / 180), 0};
  const PlanRay inLine{XYZ(3.5, 0, 0) + vecCross(zAxis, opening) * 2, opening};
  for (const double hair : {-0.0025, -0.0006, 0.0004, 0.0006, 0.001, 0.0025}) {
    const auto cases = [&](double off) {
      return std::vector<LandingCase>{
          {"back on the right", arriving(), straightRun({4 + off, 0, 0}, {4 + off, -9, 0}, 4)},
          {"back on the left", arriving(), straightRun({-4 + off, 0, 0}, {-4 + off, -9, 0}, 4)},
          {"around a corner", arriving(), straightRun({-2 + off, 2, 0}, {-9, 2, 0}, 4)},
          {"around a corner, farther ahead", arriving(), straightRun({-2, 2 + off, 0}, {-9, 2 + off, 0}, 4)},
          {"back, farther ahead", arriving(), straightRun({6, off, 0}, {6, -9, 0}, 4)},
          {"back a little askew, in line with the end", arriving(), straightRun(inLine.at(off), inLine.at(9), 4)},
          {"back aslant, both as far", arriving(), straightRun(slanted.at(off), slanted.at(9), 4)},
          {"touching, by little more than a right angle", arriving(), straightRun(touching.at(off), touching.at(9), 4)},
          {"touching, at a sharp turn", arriving(), turningSharply(120, 0, 4, 1.6 * off)},
          {"as much wider as it lies aside, at a sharp turn", arriving(), turningSharply(165, 2, 6, 1.6 * off)},
          {"ahead of the corner, by little more than a right angle", arriving(),
           straightRun(passing.at(off), passing.at(off) + obtuse * 6, 4)},
          {"touching, at a slight turn", arriving(), straightRun(bending.at(1.8 * off), bending.at(9), 4)},
          {"straight on, aside", arriving(), straightRun({off, 3, 0}, {off, 9, 0}, 4)},
          {"straight on, wider", arriving(), straightRun({0, 3, 0}, {0, 9, 0}, 4 + off)},
      };
    };
    const auto exact = cases(0), drawn = cases(hair);
    for (std::size_t i = 0; i < exact.size(); ++i) {
      SCOPED_TRACE(drawn[i].name + std::string(" by ") + std::to_string(hair));
      const auto expected = exact[i].landing(), landing = drawn[i].landing();
      ASSERT_TRUE(expected);
      ASSERT_TRUE(landing);
      const CurveLoop &boundary = *landing->getLandingBoundary(), &sound = *expected->getLandingBoundary();
      ASSERT_EQ(boundary.numCurves(), sound.numCurves());
      for (int k = 0; k < boundary.numCurves(); ++k) {
        const GCurve &curve = *boundary.getCurve(k), &next = *boundary.getCurve((k + 1) % boundary.numCurves());
        EXPECT_LT(vecDist(curve.getEnd(1), next.getEnd(0)), 1e-9);
        EXPECT_LT(vecDist(curve.getEnd(0), sound.getCurve(k)->getEnd(0)), 2 * std::abs(hair));
        EXPECT_EQ(curve.getId(), sound.getCurve(k)->getId());
      }
    }
  }
}

TEST(LandingCurves, Refused) {
  const LandingCase cases[] = {
      {"the runs abut", arriving(), straightRun({0, 0, 0}, {0, 9, 0}, 4)},
      {"the next run starts behind the end of the first", arriving(), straightRun({0, -3, 0}, {0, 9, 0}, 4)},
      {"the path leaves the run backwards", arriving(), straightRun({-6, -3, 0}, {-9, -3, 0}, 4)},
      {"the runs lie on each other", arriving(), straightRun({1, 0, 0}, {1, -9, 0}, 4)},
      {"they do, askew", arriving(), straightRun({3.7, 0.1, 0}, {4.5, -9, 0}, 4)},
      {"they do, and end a hair apart", arriving(), straightRun({3.7, 0.001, 0}, {3.7, -9, 0}, 4)},
      {"they do, a hair askew", arriving(), straightRun({-3.7, -0.0001, 0}, {-3.6999, -9, 0}, 4)},
      {"they cross, and its corner would lie far off", arriving(), straightRun({-2.8, 2, 0}, {6.2, 1.2, 0}, 4)},
      {"a corner of less than 60 degrees", arriving(), straightRun({3.06, 1.43, 0}, {10.43, -3.74, 0}, 3)},
      {"the inner edge has no radius", curvedRun(2, -60, 0, 4), curvedRun(2, 90, 150, 4)},
      {"no way left on the circle", curvedRun(10, -60, 0, 4), curvedRun(10, 0, 60, 4)},
      {"the outer line lies behind the inner one",
       arriving(),
       straightRun({6, 0, 0}, {6, -9, 0}, 4),
       {},
       makeOwner<GLine>(XYZ(2, 3, 0), XYZ(3, 3, 0)),
       makeOwner<GLine>(XYZ(2, 1, 0), XYZ(3, 1, 0))},
      {"the outer line cuts into a run",
       arriving(),
       straightRun({6, 0, 0}, {6, -9, 0}, 4),
       {},
       makeOwner<GLine>(XYZ(2, -3, 0), XYZ(3, -3, 0)),
       makeOwner<GLine>(XYZ(2, -1, 0), XYZ(3, -1, 0))},
  };
  for (const LandingCase& refused : cases) {
    Owner<GLine> corrected;
    EXPECT_FALSE(LandingCurves::create(refused.params(), &corrected)) << refused.name;
  }
  const auto one = makeOwner<GLine>(XYZ(), XYZ(1, 0, 0));
  takeWarnings();
  EXPECT_FALSE(LandingCurves::create(*cases[3].params().prepareRunEndInfo(), nullptr, one.get(), nullptr, nullptr));
  EXPECT_EQ(takeWarnings(), std::vector<std::string>{"invalid parameter"});
}

// The path climbs with the run; the landing's edges are flat.
TEST(LandingCurves, EdgeThatCrossesTheClimbingRun) {
  LandingCase crossing{"", straightRun({0, -9, 0}, {0, 0, 5}, 4), straightRun({1, 0, 5}, {1, -9, 9}, 4)};
  EXPECT_FALSE(crossing.landing());
  crossing.current = straightRun({6, 0, 5}, {6, -9, 9}, 4);
  const auto landing = crossing.landing();
  ASSERT_TRUE(landing);
  EXPECT_EQ(show(landing->getRightBoundaryCurves()), "(2,0,0)-(4,0,0)");
}

TEST(LandingCurves, MiddleLinesOfAUShape) {
  LandingCase dragged{"", arriving(), straightRun({6, 0, 0}, {6, -9, 0}, 4)};
  const auto original = dragged.landing();
  EXPECT_EQ(show(original->getInnerMiddleLine()->getEnd(0)), "(4,0,0)");
  EXPECT_EQ(show(original->getOuterMiddleLine()->getEnd(0)), "(4,4,0)");

  // Dragged lines, at some height.
  dragged.innerLine = makeOwner<GLine>(XYZ(0, 1, 7), XYZ(3, 1, 7));
  dragged.outerLine = makeOwner<GLine>(XYZ(0, 6, 7), XYZ(3, 7.5, 7));
  EXPECT_EQ(show(dragged.landing()->getLeftBoundaryCurves()), "(-2,0,0)-(-2,5,0)-(8,10,0)-(8,0,0)");
  EXPECT_EQ(show(dragged.landing()->getRightBoundaryCurves()), "(2,0,0)-(2,1,0)-(4,1,0)-(4,0,0)");

  // An inner line that cuts into a run moves to its end, where the caller wants to know.
  for (const double start : {0., 2., -2.}) {
    dragged.current = straightRun({6, start, 0}, {6, -9, 0}, 4);
    dragged.innerLine = makeOwner<GLine>(XYZ(0, -3, 0), XYZ(1, -3, 0));
    EXPECT_FALSE(dragged.landing());
    Owner<GLine> corrected;
    const auto landing = LandingCurves::create(dragged.params(), &corrected);
    ASSERT_TRUE(landing && corrected) << start;
    EXPECT_NEAR(corrected->getEnd(0).y, std::max(start, 0.), 1e-12);
    EXPECT_EQ(landing->getLandingPath()->numCurves(), 3);
  }

  // Runs that touch and became shorter have no well between them that could reach up to it.
  dragged.innerLine = makeOwner<GLine>(XYZ(0, 1, 0), XYZ(1, 1, 0));
  dragged.current = straightRun({4, 0, 0}, {4, -9, 0}, 4);
  const auto closed = dragged.landing();
  ASSERT_TRUE(closed);
  EXPECT_EQ(show(closed->getLeftBoundaryCurves()), "(-2,0,0)-(-2,5,0)-(6,9,0)-(6,0,0)");
  EXPECT_EQ(show(closed->getRightBoundaryCurves()), "");

  // At a sharp turn they serve also where none can be laid out.
  LandingCase sharp{"", arriving(), straightRun({3.06, 1.43, 0}, {10.43, -3.74, 0}, 3)};
  ASSERT_FALSE(sharp.landing());
  sharp.innerLine = makeOwner<GLine>(XYZ(0, 0.5, 0), XYZ(1, 0.5, 0));
  sharp.outerLine = makeOwner<GLine>(XYZ(0, 3.5, 0), XYZ(1, 3.5, 0));
  EXPECT_EQ(show(sharp.landing()->getLeftBoundaryCurves()), "(-2,0,0)-(-2,3.5,0)-(2.7211,3.5,0)-(3.9214,2.658,0)");
}

// Its side then meets the middle lines much farther ahead, the outer one even beyond the other run.
TEST(LandingCurves, ARunThatTurnsByLittleMoreThanARightAngleMayMoveInwards) {
  LandingCase turning{"", arriving(), straightRun({3.76, 2.57, 0}, {13.36, -0.23, 0}, 4)};
  const auto original = turning.landing();
  turning.innerLine = makeOwner<GLine>(*original->getInnerMiddleLine());
  turning.outerLine = makeOwner<GLine>(*original->getOuterMiddleLine());
  const auto showMoved = [&](double inwards) {
    turning.previous = straightRun({inwards, -9, 0}, {inwards, 0, 0}, 4);
    Owner<GLine> corrected;
    const auto landing = LandingCurves::create(turning.params(), &corrected);
    return landing ? show(landing->getLeftBoundaryCurves()) + " " + show(landing->getRightBoundaryCurves()) : "none";
  };
  EXPECT_EQ(showMoved(0),
            "(-2,0,0)-(-2,0.5714,0)-(-0.4512,5.8816,0)-(4.32,4.49,0) (2,0,0)-(2.2688,0.9216,0)-(3.2,0.65,0)");
  EXPECT_EQ(showMoved(0.5),
            "(-1.5,0,0)-(-1.5,2.2857,0)-(-0.4512,5.8816,0)-(4.32,4.49,0) (2.5,0,0)-(2.7296,0.7872,0)-(3.2,0.65,0)");
  EXPECT_EQ(showMoved(2), "(0,0,0)-(0,5.75,0)-(4.32,4.49,0) (4,0,0)-(3.2,0.65,0)");
}

// Two flights of an old house, measured in millimetres, that turn by a little more than a right angle.
TEST(LandingCurves, RunsAboutACornerMayEndALittleAskew) {
  const auto at = [](double x, double y) { return XYZ(x, y, 0) / 304.8; };
  const auto along = [&](double x, double y) { return asUnitOrZero(at(x, y)); };
  const RunEndRecord upper{{at(1896, 566), at(2899, 561)}, {along(-3, 1831), along(-6, 1840)}};
  for (const double askew : {-24, -8, 0, 8, 24}) {
    const RunEndRecord lower{{at(1832, 507), at(1838 + askew, -493)}, {along(1832, 2), along(1834 + askew, 8)}};
    const auto ends = RunEndInfo::create(lower, upper, 1000 / 304.8);
    const auto landing = LandingCurves::create(*ends, nullptr, nullptr, nullptr, nullptr);
    ASSERT_TRUE(landing) << askew;
    EXPECT_EQ(landing->getRightBoundaryCurveNumber(), 2) << askew;
    EXPECT_LT(vecDist(landing->getRightBoundaryCurves()[0]->getEnd(1), at(2902, -488)), 0.01) << askew;
  }
}

TEST(LandingCurves, HandsItsCurvesOver) {
  auto landing = landings()[3].landing.landing();
  EXPECT_EQ(show(landing->relinquishAllBoundary()), "(-2,0,0)-(-2,2,0)-(-6,2,0) (2,0,0)-(2,6,0)-(-6,6,0)");
  EXPECT_EQ(show(landing->relinquishCenterLines()), "(0,0,0)-(0,4,0)-(-6,4,0)");
  EXPECT_EQ(landing->getLeftBoundaryCurveNumber() + landing->getRightBoundaryCurveNumber(), 0);
}

TEST(LandingCurves, LinesForOthers) {
  const GLine low(XYZ(), XYZ(1, 0, 0)), high(XYZ(5, 0, 3), XYZ(2, 0, 3)), beside(XYZ(0, 1, 0), XYZ(1, 1, 0));
  EXPECT_TRUE(areMiddleLinesEqual(&low, &high));
  EXPECT_FALSE(areMiddleLinesEqual(&low, &beside));
  EXPECT_FALSE(areMiddleLinesEqual(&low, nullptr));
  EXPECT_TRUE(areMiddleLinesEqual(nullptr, nullptr));

  const auto lines = polyline({{0, 0, 0}, {1, 0, 0}, {1, 2, 0}, {5, 2, 0}}).relinquishCurves();
  EXPECT_EQ(sumCurveLengths(lines, 1, 2), 6);
  EXPECT_EQ(sumCurveLengths(lines, 2, 1), 0);
  takeWarnings();
  EXPECT_EQ(sumCurveLengths(lines, 1, 3), 0);
  EXPECT_EQ(takeWarnings(), std::vector<std::string>{"invalid parameters"});
}
}  // namespace
