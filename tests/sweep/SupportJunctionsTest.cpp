/*
 * Checks how the supports of stairs and landings are joined where one follows another: which are
 * too short to keep, where the two cuts of a joint lie, whether a support goes straight on, and
 * how much width is lacking at a riser. A support is given as a curve, the end that is meant and
 * the bounds of its profile; the curve goes in as a plain pointer and has to outlive the call.
 * Several tests repeat their cases mirrored, with y negated and the side swapped, and expect the
 * same result.
 */
#include "Sweeps.h"
#include "TolvaneDB/AUnits.h"
#include "sweep/SupportPathJunctions.h"

namespace {

constexpr double width = 0.2, depth = 1;

// Level supports along the corners of a line, of which the first and the last one always stay.
struct Row {
  // Owns the curves that the supports point to, so the two lists have to live together.
  std::vector<Owner<GLine>> lines;
  std::vector<SupportInRow> supports;

  Row(std::vector<XYZ> corners, int side, bool mirrored) {
    // Mirroring turns a left support into a right one, so the side is swapped along with the sign
    // of y and the expected text stays the same.
    if (mirrored)
      for (XYZ& corner : corners) corner.y = -corner.y;
    const ProfileBounds body = getSupportBounds(mirrored ? 1 - side : side, false, width, depth);
    for (std::size_t i = 0; i + 1 < corners.size(); ++i) {
      lines.push_back(makeOwner<GLine>(corners[i], corners[i + 1]));
      // The flag is set only for a support with a neighbour at both ends: four corners give three
      // supports, and of these only i = 1 passes both tests.
      supports.push_back({{lines.back().get(), 0, body}, i > 0 && i + 2 < corners.size()});
    }
  }
  std::string findShort() const {
    std::string text;
    for (const bool isShort : StairsSupportUtils::findShortSupports(supports, false)) text += isShort ? "-" : "x";
    return text;
  }
};

}  // namespace

TEST(SupportJunctions, AShortSupportLeavesItsRoomToItsNeighbours) {
  // On the left of the first U, two supports of 0.2 take 0.4 of the 0.5 between its legs, so the
  // middle one stays. With only 0.3 between them it has to go, while on the right, outside the U,
  // nothing is in the way.
  const struct {
    const char* name;
    std::vector<XYZ> corners;
    const char *left, *right;  // of the supports on that side of the line
  } cases[] = {
      {"room enough", {{0, 0, 0}, {5, 0, 0}, {5, 0.5, 0}, {0, 0.5, 0}}, "xxx", "xxx"},
      {"narrower than two supports", {{0, 0, 0}, {5, 0, 0}, {5, 0.3, 0}, {0, 0.3, 0}}, "x-x", "xxx"},
      {"one a hair farther than the width of the other beside it",
       {{0, 0, 0}, {5, 0, 0}, {5, 0.203, 0}, {10, 0.203, 0}},
       "xxx",
       "xxx"},
      {"a hair between two in line", {{0, 0, 0}, {5, 0, 0}, {5.003, 0, 0}, {10, 0, 0}}, "x-x", "x-x"},
      {"a cut corner", {{0, 0, 0}, {5, 0, 0}, {5.1, 0.1, 0}, {5.1, 5, 0}}, "x-x", "xxx"},
      {"the shorter of two", {{0, 0, 0}, {5, 0, 0}, {5.05, 0.05, 0}, {5.15, 0.35, 0}, {5.15, 5, 0}}, "x-xx", "xxxx"},
      {"a bay without room for two",
       {{0, 0, 0}, {5, 0, 0}, {5, 1, 0}, {5.3, 1, 0}, {5.3, 0, 0}, {9, 0, 0}},
       "xxxxx",
       "x---x"},
      {"one that goes farther back",
       {{0, 0, 0}, {5, 0, 0}, {5, 3, 0}, {5.3, 3, 0}, {5.3, 1, 0}, {9, 1, 0}},
       "xxxxx",
       "xx--x"},
  };
  for (const auto& c : cases)
    for (const bool mirrored : {false, true}) {
      EXPECT_EQ(Row(c.corners, 0, mirrored).findShort(), c.left) << c.name << mirrored;
      EXPECT_EQ(Row(c.corners, 1, mirrored).findShort(), c.right) << c.name << mirrored;
    }
}

// Where the cuts of both meet the paths, and whether they are the same.
TEST(SupportJunctions, BothSupportsOfAJointAgreeOnWhereItIs) {
  const ElementId run(1), landing(2);
  const struct {
    const char* name;
    bool isCarriage;
    XYZ rise, ahead;          // of the run up to the origin, and of the landing's support beyond it
    double ofRun, ofLanding;  // how far along them the cuts lie
    XYZ apart = {};           // the landing's support begins there
  } cases[] = {
      {"only the slope changes", false, {4, 0, 2}, {4, 0, 0}, 0, 0},
      {"a slight bend", false, {4, 0, 2}, {4, 1, 0}, 0, 0},
      {"a slight bend, drawn a hair behind the last riser", false, {4, 0, 2}, {4, 1, 0}, 0, 0, {1e-4, 0, 0}},
      {"a slighter one, drawn a hair beside it", false, {4, 0, 2}, {4, 0.1, 0}, 0, 1e-3, {0, 1e-3, 0}},
      {"a carriage reaches under the landing", true, {4, 0, 2}, {4, 1, 0}, width, width},
      {"a corner", false, {4, 0, 2}, {0, 4, 0}, -width, 0},
      {"a carriage runs through it", true, {4, 0, 2}, {0, 4, 0}, width, 0},
  };
  for (const auto& c : cases)
    for (const double sense : {1., -1.}) {
      SCOPED_TRACE(testing::Message() << c.name << sense);
      const auto mirror = [&](const XYZ& point) { return XYZ(point.x, point.y * sense, 0); };
      const GLine below(-c.rise, {}), beyond(mirror(c.apart), mirror(c.apart + c.ahead));
      const ProfileBounds body = getSupportBounds(sense > 0 ? 0 : 1, c.isCarriage, width, depth);
      SupportCurveEnd top{&below, 1, body, true, c.isCarriage, run};
      if (c.isCarriage) top.nextTreads = 0;
      const SupportCurveEnd start{&beyond, 0, body, false, c.isCarriage, landing};
      // Gives the point where the cut of one support meets its own path. It is called with the two
      // in either order, since each support asks for its cut separately.
      const auto along = [](const SupportCurveEnd& own, const SupportCurveEnd& other) {
        const Owner<Surface> cut = StairsSupportUtils::joinSupports(own, other).surface;
        // The run climbs, so its path is flattened first and the distance is measured in plan.
        const GLine plan(atHeight(own.curve->getEnd(0), 0), atHeight(own.curve->getEnd(1), 0));
        return plan.evaluate(*intersectSurfWithCurveNearEnd(*cut, plan, own.end));
      };
      // The run comes along x and ends in the origin, so x is the signed distance from the joint:
      // -0.2 is short of it, 0.2 beyond it.
      EXPECT_NEAR(along(top, start).x, c.ofRun, 1e-9);
      const XYZ onLanding = along(start, top);
      // The landing leads off along x or along the mirrored y, and the larger coordinate is the
      // one that counts. A landing that begins 0.001 beside the joint and is cut at x = 0 gives
      // 0.001.
      EXPECT_NEAR(std::max(onLanding.x, onLanding.y * sense), c.ofLanding, 1e-9);
    }
}

TEST(SupportJunctions, AShortSupportGoesOnFromALongOneThoughItsEndsAreRounded) {
  // Over a length of 0.28, 0.004 aside is a turn of about 0.8 degrees and still counts as straight
  // on; 0.02 aside is about 4 degrees and does not.
  const GLine run({-15, 0, -9}, {}), rounded({}, {0.28, 4e-3, 0}), turned({}, {0.28, 0.02, 0});
  const ProfileBounds body = getSupportBounds(0, false, width, depth);
  const auto findSense = [&](const GLine& landing) {
    return StairsSupportUtils::findSupportSense({&run, 1, body, true}, {&landing, 0, body});
  };
  EXPECT_EQ(findSense(rounded), 1);
  EXPECT_EQ(findSense(turned), 0);
}

TEST(SupportJunctions, ARunGoesOnPastAShortSupportToABendThatItTouchesButForAHair) {
  const GLine run({-3, 0, -2}, {}), plan({-3, 0, 0}, {});
  const ProfileBounds body = getSupportBounds(0, false, width, depth);
  for (const double hair : {-3e-3, -3e-4, 0., 3e-4, 3e-3}) {
    // The run ends in the origin and the bend begins about 0.7 farther on. The hair moves its
    // start aside and turns it as well: with 0.003 it begins near (0.691, 0.003).
    const Owner<GArc> bend = levelArc({0.7, 3 + hair, 0}, 3, -pi / 2 - hair, 0);
    const Owner<Surface> cut = StairsSupportUtils::joinSupports({&run, 1, body, true}, {bend.get(), 0, body}).surface;
    // The cut lies beyond the end of the plan line, so the intersection has to be found on its
    // extension.
    EXPECT_NEAR(plan.evaluate(*intersectSurfWithCurveNearEnd(*cut, plan, 1)).x, bend->getEnd(0).x, 1e-3) << hair;
  }
}

// A landing's short arc through three points that are rounded to a millimetre has a radius of its own.
TEST(SupportJunctions, ARoundLandingGoesOnFromASpiralThoughItsPointsAreRounded) {
  constexpr double radius = 6, millimetre = 0.001 / metresPerFoot;
  const ProfileBounds body = getSupportBounds(0, false, width, depth);
  for (const double sense : {1., -1.}) {
    const auto place = [&](double angle, double out) {
      return XYZ(std::cos(angle), sense * std::sin(angle), 0) * (radius + out);
    };
    // The helix ends at angle 0, the point from which the landing's arc starts.
    const auto run = GCylindricalHelix::createForAPI({}, {1, 0, 0}, zAxis * sense, radius, 0.8, -2, 0);
    // Moving the middle point by a millimetre changes the radius of the arc from 6 to about 5.9 or
    // 6.1, yet the two still have to be mitred.
    for (const double hair : {-millimetre, millimetre}) {
      const Owner<GArc> landing = GArc::create3PntArc(place(0, 0), place(0.25, hair), place(0.5, 0));
      EXPECT_EQ(StairsSupportUtils::joinSupports({run.get(), 1, body, true}, {landing.get(), 0, body}).kind,
                SupportJoin::Mitre)
          << sense << hair;
    }
  }
}

// One is as much deeper as the steps over it need.
TEST(SupportJunctions, TwoSlopesAlongALegMeetBesideTheirJointThoughOneIsDeeper) {
  // The slopes, 0.85 and 0.972, are so alike that a gap of 0.07 in height puts the crossing of the
  // two lines at about x = -0.57, already outside the tolerance below.
  const GLine lower({-4, 0, -3.4}, {}), upper({0, 0, 0.07}, {2.5, 0, 2.5});
  const Owner<Surface> cut =
      StairsSupportUtils::joinSupports({&lower, 1, getSupportBounds(0, true, width, 0.8), true, true},
                                       {&upper, 0, getSupportBounds(0, true, width, 1), true, true})
          .surface;
  // Tested along the run's line and again 1 below it, because a cut that leans too much could pass
  // near the joint at one height and miss it at the other.
  for (const double below : {0., 1.}) {
    const GLine edge({-4, 0, -3.4 - below}, {0, 0, -below});
    EXPECT_NEAR(edge.evaluate(*intersectSurfWithCurveNearEnd(*cut, edge, 1)).x, 0, 0.5) << below;
  }
}

// Whichever way the landing's turns by a hair.
TEST(SupportJunctions, TheCarriageOfALandingReachesOneThatGoesStraightOnTowardsItsEdge) {
  const ProfileBounds body = getSupportBounds(2, true, width, depth);
  // The flight lies 0.5 to the right of the landing's edge, seen along the edge. Its own width
  // covers 0.2 of that, which leaves 0.3 lacking on the right.
  const GLine flight({-5, -0.5, 0}, {0, -0.5, 3});
  for (const double hair : {-1e-12, 0., 1e-12})
    for (const bool comesBack : {false, true}) {
      const GLine edge({0, 0, 3}, {5, hair, 3});
      SupportCurveEnd run{&flight, 1, body, true, true}, landing{&edge, 0, body, false, true};
      run.nextTreads = 0;
      // Declared outside the branch because the run keeps a pointer to it until the call below.
      GLine back = flight;
      if (comesBack) {
        back = GLine({10, -0.5, 0}, {5, -0.5, 3});
        run.curve = &back, landing.end = 1;
      }
      const auto [left, right] = StairsSupportUtils::getWidthLackingBehindRiser(run, landing);
      EXPECT_NEAR(left, 0, 1e-9);
      EXPECT_NEAR(right, 0.5 - width, 1e-9) << hair << comesBack;
    }
}
