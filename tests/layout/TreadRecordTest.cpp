/*
 * Checks the records that describe single treads and the runs they are gathered into. Small
 * helpers build risers, then treads between two risers, then runs by adding tread after tread. The
 * tests compare kind, origin, slope and extent with values worked out from a tread depth of 1 and
 * a rise of 0.5. For spiral treads the extent is held as radius in u and angle in v, and the slope
 * is height per radian. Some rules depend on the version passed in, so the tests name it.
 */
#include <gtest/gtest.h>

#include "Tarvek/Vectors.h"
#include "fixtures/Records.h"
#include "layout/TreadRunRecords.h"

namespace {

constexpr double depth = 1, rise = 0.5;
const ControlledDocAccess withoutDocument;

Arr<BdryCurveInfo> boundaryOf(const GCurve& curve) {
  Arr<BdryCurveInfo> boundary(1);
  boundary[0].setCurve(curve);
  return boundary;
}

// Only the line is given. A test that needs the places along the boundaries sets m_leftParam and
// m_rightParam itself.
IntStairInfo riser(const XYZ& from, const XYZ& to) {
  const GLine line(from, to);
  return {0, 0, 0, 0, 0, 0, &line, invalidElementId, nullptr, -1};
}

// Between straight boundaries 4 ft apart that run along +Y.
StairsTreadInfo treadBetween(const IntStairInfo& start, const IntStairInfo& end, double height = 0, bool spiral = false,
                             const GLine* previous = nullptr) {
  // Spiral treads get these straight boundaries too, although their risers run from radius 2 to 6
  // and need not end on them.
  const auto left = boundaryOf(GLine({0, 0, 0}, {0, 20, 0})), right = boundaryOf(GLine({4, 0, 0}, {4, 20, 0}));
  return {withoutDocument, start, end, height, left, right, depth, rise, spiral, previous};
}

StairsTreadInfo straightTread(double y, double height, double itsDepth = depth) {
  return treadBetween(riser({0, y, 0}, {4, y, 0}), riser({0, y + itsDepth, 0}, {4, y + itsDepth, 0}), height);
}

// A riser between the radii 2 and 6.
IntStairInfo radialRiser(double angle, const XYZ& centre = {}) {
  const XYZ direction(std::cos(angle), std::sin(angle), 0);
  return riser(centre + direction * 2, centre + direction * 6);
}
// Step 0 starts at angle 0 and height 0, and a negative turn goes clockwise. Step 2 with a turn of
// 0.25 lies between the angles 0.5 and 0.75 at height 1.
StairsTreadInfo spiralTread(int step, double turn, const XYZ& centre = {}) {
  return treadBetween(radialRiser(step * turn, centre), radialRiser((step + 1) * turn, centre), step * rise, true);
}

TEST(StairsTreadInfo, TellsTheKindsOfTreadsApart) {
  const IntStairInfo front = riser({0, 0, 0}, {4, 0, 0});
  // A depth 1e-10 over the nominal one is still Full, 1e-8 over is not. The wedge has the shape of
  // a spiral tread but lacks the flag, so it is Flat. Its depth is the arc at the middle radius, 4
  // * 0.5 = 2, and the spiral tread gets 4 * 0.25 = 1 in the same way.
  const struct {
    const char* what;
    StairsTreadInfo tread;
    StairsTreadType type;
    StairsRunInfoType runType;
    // Inside the struct this name hides the constant; the initialisers below still read the
    // constant.
    double depth;
  } cases[] = {
      {"full", straightTread(0, 0, depth + 1e-10), StairsTreadType::Full, StairsRunInfoType::Straight, depth},
      {"deeper", straightTread(0, 0, depth + 1e-8), StairsTreadType::Other, StairsRunInfoType::Straight, depth},
      {"against each other", treadBetween(front, riser({4, 1, 0}, {0, 1, 0})), StairsTreadType::Flat,
       StairsRunInfoType::Flat, 1},
      {"coincident", treadBetween(front, front), StairsTreadType::None, StairsRunInfoType::Flat, 0},
      {"wedge", treadBetween(radialRiser(0), radialRiser(0.5)), StairsTreadType::Flat, StairsRunInfoType::Flat,
       4 * 0.5},
      {"spiral", spiralTread(0, 0.25), StairsTreadType::Full, StairsRunInfoType::Spiral, 1},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(c.tread.m_treadType, c.type) << c.what;
    EXPECT_EQ(c.tread.m_runType, c.runType) << c.what;
    // The tolerance has to admit the 1e-8 by which the deeper tread exceeds the expected depth.
    EXPECT_NEAR(c.tread.m_actDepth, c.depth, 2e-8) << c.what;
  }
}

TEST(StairsTreadInfo, StraightTreadClimbsInTheWalkingDirection) {
  const StairsTreadInfo tread = straightTread(3, 7);
  // The origin is the middle of the front riser, x = 2 between 0 and 4, at the height of the
  // tread.
  EXPECT_EQ(tread.m_origin, XYZ(2, 3, 7));
  EXPECT_EQ(tread.m_runDirProj, XYZ(0, 1, 0));
  EXPECT_NEAR(tread.m_slope, rise / depth, 1e-12);
  EXPECT_NEAR(vecDot(tread.m_norm, {0, depth, rise}), 0, 1e-12) << "the pitch plane holds the line of steps";
  // The opposite normal would pass the line above as well, so the upward one is required here.
  EXPECT_GT(tread.m_norm.z, 0);
}

TEST(StairsTreadInfo, SpiralTreadKnowsItsHeightsByAngle) {
  const XYZ centre(10, 20, 0);
  // Both start at height 1, one at angle 0.5 and the other at -0.5.
  const StairsTreadInfo left = spiralTread(2, 0.25, centre), right = spiralTread(2, -0.25, centre);
  for (const StairsTreadInfo* tread : {&left, &right}) {
    EXPECT_LT(vecDist(tread->m_origin, atHeight(centre, 2 * rise)), 1e-9);
    // Rising 0.5 in 0.25 radians gives 2 for either sense of turning; only m_flipped tells them
    // apart. Going back 0.5 radians from height 1 takes off 2 * 0.5, hence the zero height of 0.
    EXPECT_NEAR(tread->m_slope, rise / 0.25, 1e-9);
    EXPECT_NEAR(tread->m_zeroHeight, 0, 1e-9) << "riser 0 lies at angle 0";
    EXPECT_NEAR(tread->m_bndBox.getMin().u, 2, 1e-9);
    EXPECT_NEAR(tread->m_bndBox.getMax().u, 6, 1e-9);
  }
  EXPECT_FALSE(left.m_flipped);
  EXPECT_TRUE(right.m_flipped);
}

TEST(StairsTreadInfo, CurvedRisersAreReplacedByLines) {
  // The arc bulges from its chord at y = 1 to y = 1.5.
  const Owner<GArc> arc = GArc::create3PntArc({0, 1, 0}, {2, 1.5, 0}, {4, 1, 0});
  const IntStairInfo bulging(0, 0, 0, 0, 0, 0, arc.get(), invalidElementId, nullptr, -1);
  const IntStairInfo front = riser({0, 0, 0}, {4, 0, 0});
  EXPECT_NEAR(treadBetween(front, bulging).m_endLine->getEnd(0).y, 1, 1e-9) << "the chord";
  // Moved by the depth of 1, this line comes to y = 1.5, where it just touches the arc, and it is
  // used instead of the chord.
  const GLine previous({0, 0.5, 0}, {4, 0.5, 0});
  EXPECT_NEAR(treadBetween(front, bulging, 0, false, &previous).m_endLine->getEnd(0).y, 1.5, 1e-9)
      << "the line before, moved by a tread depth, touches the bulge";

  // Risers without a line give a tread marked NotBuilt.
  const IntStairInfo none;
  EXPECT_EQ(treadBetween(none, none).m_treadType, StairsTreadType::NotBuilt);
}

TEST(MoveRiserLine, GoesAroundTheCentreOfConcentricBoundaries) {
  const GLine line({2, 0, 0}, {6, 0, 0});
  const IntStairInfo meeting = riser({2, 0, 0}, {6, 0, 0});
  for (const bool upstairs : {true, false}) {
    GArc inner({0, 0, 0}, {0, 0, 1}, {1, 0, 0}, 2), outer({0, 0, 0}, {0, 0, 1}, {1, 0, 0}, 6);
    inner.boundCurve(0, 2);
    // Bounded at 2 radians, the arcs still reach the quarter turn of 1.57 that is needed below.
    outer.boundCurve(0, 2);
    // Only the inner arc is turned round; the line must go the same way as before.
    if (!upstairs) inner.flip();
    XYZ middle;
    // The middle of the line lies at radius 4, so a distance of 4 * pi / 2 is a quarter turn and
    // takes it from (4, 0, 0) to (0, 4, 0).
    const auto moved = moveRiserLineAlongRun(line, meeting, boundaryOf(inner), boundaryOf(outer), 4 * pi / 2, middle);
    ASSERT_TRUE(moved);
    EXPECT_LT(vecDist(middle, {0, 4, 0}), 1e-9) << upstairs;
    EXPECT_LT(vecDist(moved->getEnd(0), {0, 2, 0}), 1e-9) << upstairs;
    EXPECT_LT(vecDist(moved->getEnd(1), {0, 6, 0}), 1e-9) << upstairs;
  }
  XYZ middle;
  EXPECT_FALSE(moveRiserLineAlongRun(line, meeting, {}, boundaryOf(line), 1, middle)) << "no such boundary";
}

// A run made of these treads; every tread must continue it.
StairsRunInfo runOf(const std::vector<StairsTreadInfo>& treads) {
  // The version matters: 6 and 7 are used further down for the older rules.
  constexpr int version = 9;
  StairsRunInfo run(treads[0], 0);
  for (int i = 1; i < static_cast<int>(treads.size()); ++i) {
    const StairsTreadInfo& tread = treads[static_cast<std::size_t>(i)];
    // Asking does not change the run; only addTreadInfo makes it grow. The list must hold at least
    // one tread, as the first one starts the run, and index i serves as the tread's number.
    EXPECT_TRUE(run.tryAddTreadInfo(&tread, i, depth, rise, version, 1e-6)) << i;
    EXPECT_EQ(run.addTreadInfo(tread, i, rise, version), 0) << i;
  }
  return run;
}

TEST(StairsRunInfo, StraightRunSpansItsTreads) {
  const std::vector<StairsTreadInfo> treads{straightTread(0, 0), straightTread(1, rise), straightTread(2, 2 * rise)};
  const StairsRunInfo run = runOf(treads);
  // Tread i lies between the risers i and i + 1, so the treads 0 to 2 end at riser 3.
  EXPECT_EQ(std::pair(run.m_firstRiser, run.m_lastRiser), std::pair(0, 3));
  EXPECT_EQ(run.m_origin, XYZ(2, 0, 0));

  // The slope follows from the ends of the run, but not in old stairs.
  const StairsTreadInfo deep = straightTread(1, rise, 3);
  // Depths of 1 and 3 with two rises give 1 / 4 from version 7 on. Version 6 keeps the 0.5 of the
  // first tread.
  for (const auto& [version, slope] : {std::pair(6, rise / depth), std::pair(7, 2 * rise / 4)}) {
    StairsRunInfo grown(treads[0], 0);
    EXPECT_EQ(grown.addTreadInfo(deep, 1, rise, version), 0);
    EXPECT_NEAR(grown.m_slope, slope, 1e-12) << version;
  }
}

TEST(StairsRunInfo, AnotherPitchOrKindStartsANewRun) {
  const StairsRunInfo run(straightTread(0, 0), 0);
  const StairsTreadInfo deeper = straightTread(1, rise, 3), spiral = spiralTread(1, 0.25);
  EXPECT_FALSE(run.tryAddTreadInfo(&deeper, 1, depth, rise, 9, 1e-6));
  // The depths 3 and 1 differ by 2, which a tolerance of 2.5 admits.
  EXPECT_TRUE(run.tryAddTreadInfo(&deeper, 1, depth, rise, 9, 2.5)) << "within the tolerance";
  EXPECT_FALSE(run.tryAddTreadInfo(&spiral, 1, depth, rise, 9, 1e-6));
  EXPECT_FALSE(run.tryAddTreadInfo(nullptr, 1, depth, rise, 9, 1e-6));

  StairsRunInfo level = run;
  // Makes a level run at height 5. A flat tread at that height continues it even with a tolerance
  // of 0, and one at 5.1 does not.
  setRunInfoElevationAndType(level, 5);
  StairsTreadInfo landing = straightTread(1, 5);
  landing.m_runType = StairsRunInfoType::Flat;
  EXPECT_TRUE(level.tryAddTreadInfo(&landing, 1, depth, rise, 9, 0));
  landing.m_origin.z = 5.1;
  EXPECT_FALSE(level.tryAddTreadInfo(&landing, 1, depth, rise, 9, 0));
}

// Of a flight that is drawn in millimetres no two treads are equally deep, nor as deep as the type says.
TEST(StairsRunInfo, ADrawnFlightIsOneRunThoughItsFirstAndLastStepMustMatch) {
  for (const auto& [deeper, numRuns] : {std::pair(0.004, 1), {0.02, 3}}) {
    IntStairInfo::RiserSet risers;
    // The inner treads are 1.05 deep, and the first and last are deeper by the given amount. With
    // 0.004 all four make one run; with 0.02 the first and the last split off, which leaves three.
    for (const double y : {1 - deeper, 2.05, 3.1, 4.15, 5.2 + deeper}) {
      IntStairInfo record = riser({0, y, 0}, {4, y, 0});
      // The boundaries start at y = 0 and run along Y, so y is the place of the riser on both of
      // them.
      record.m_leftParam = record.m_rightParam = y;
      IntStairInfo::insertIntoSet(risers, record);
    }
    const auto left = boundaryOf(GLine({0, 0, 0}, {0, 20, 0})), right = boundaryOf(GLine({4, 0, 0}, {4, 20, 0}));
    const TreadRunSource source{.risers = risers,
                                .leftBdry = left,
                                .rightBdry = right,
                                .heightAtRiser = [](int i) { return i * rise; },
                                .treadDepth = depth,
                                .riserHeight = rise,
                                .spiral = true,
                                .separateFirstAndLast = true};
    OwnerArr<StairsTreadInfo> treads;
    OwnerArr<StairsRunInfo> runs;
    ASSERT_EQ(computeTreadRunInfo(withoutDocument, source, treads, runs), ErrCode::ok);
    EXPECT_EQ(runs.count(), numRuns) << deeper;
  }
}

TEST(StairsRunInfo, SpiralRunKeepsCentreAndPitchWhileItGrows) {
  for (const double turn : {0.25, -0.25}) {
    std::vector<StairsTreadInfo> treads;
    for (int i = 0; i < 6; ++i) treads.push_back(spiralTread(i, turn));
    const StairsRunInfo run = runOf(treads);
    EXPECT_LT(vecDist(run.m_origin, {0, 0, 0}), 1e-9);
    EXPECT_NEAR(run.m_slope, rise / 0.25, 1e-9);
    EXPECT_NEAR(run.m_zeroHeight, 0, 1e-9);
    // The angles add up while the run grows: six treads of 0.25 span 1.5.
    EXPECT_NEAR(run.m_bndBox.getMax().v - run.m_bndBox.getMin().v, 6 * 0.25, 1e-9);

    StairsRunInfo measured = run;
    // Starts far from 0, so a result near 0 must have been written by the call. Passing the
    // pointer makes addTreadInfo measure only.
    double deviation = 1000;
    EXPECT_EQ(measured.addTreadInfo(spiralTread(6, turn), 6, rise, 9, &deviation), 0);
    EXPECT_NEAR(deviation, 0, 1e-9);
    EXPECT_EQ(measured.m_lastRiser, run.m_lastRiser) << "measuring changes nothing";
  }
}

// The point to which they taper has no direction seen from itself, wherever the stairs lies.
TEST(StairsRunInfo, WindersAboutAPostHaveOnePitchInEveryDirection) {
  for (const double turn : {0.4, -0.4})
    for (const double start : {0.1, 1., 2., 3., 4., 5., 6.}) {
      // Four treads of 0.4 span 1.6 radians. The different starts make some of the runs pass the
      // angles pi and twoPi, where a computed angle may jump.
      SCOPED_TRACE(testing::Message() << turn << " from " << start);
      const XYZ post(7, -3, 0);
      std::vector<StairsTreadInfo> treads;
      const auto winderRiser = [&](int i) {
        const double angle = start + i * turn;
        // Each riser starts at the post itself, at radius 0, so only its far end gives a
        // direction.
        return riser(post, post + XYZ(std::cos(angle), std::sin(angle), 0) * 4);
      };
      for (int i = 0; i < 4; ++i) treads.push_back(treadBetween(winderRiser(i), winderRiser(i + 1), i * rise, true));
      const StairsRunInfo run = runOf(treads);
      EXPECT_NEAR(run.m_slope, rise / 0.4, 1e-6);
      EXPECT_NEAR(run.m_bndBox.getMax().v - run.m_bndBox.getMin().v, 4 * 0.4, 1e-6);
    }
}

TEST(StairsRunInfo, SpiralRunGoesRoundMoreThanOnce) {
  for (const double turn : {0.25, -0.25}) {
    std::vector<StairsTreadInfo> treads;
    for (int i = 0; i < 60; ++i) treads.push_back(spiralTread(i, turn));
    const StairsRunInfo run = runOf(treads);
    EXPECT_NEAR(run.m_slope, rise / 0.25, 1e-9);
    // Sixty treads span 15 radians, more than two turns, and the extent must not be folded back
    // into one.
    EXPECT_NEAR(run.m_bndBox.getMax().v - run.m_bndBox.getMin().v, 60 * 0.25, 1e-9);

    // From the top down.
    StairsRunInfo grown(treads[59], 59);
    for (int i = 58; i >= 0; --i) EXPECT_EQ(grown.addTreadInfo(treads[static_cast<std::size_t>(i)], i, rise, 9), 0);
    EXPECT_NEAR(grown.m_slope, rise / 0.25, 1e-9);
  }
}

TEST(StairsRunInfo, OldSpiralTreadsMayBeAFullTurnApart) {
  const StairsRunInfo run(spiralTread(0, 0.25), 0);
  StairsTreadInfo tread = spiralTread(1, 0.25);
  // The zero height is the height at angle 0, so counting one turn more shifts it by 2 * twoPi,
  // about 12.57. Version 6 accepts exactly that even with a tolerance of 0, but not another 0.01.
  tread.m_zeroHeight += tread.m_slope * twoPi;
  EXPECT_TRUE(run.tryAddTreadInfo(&tread, 1, depth, rise, 6, 0));
  tread.m_zeroHeight += 0.01;
  EXPECT_FALSE(run.tryAddTreadInfo(&tread, 1, depth, rise, 6, 0));
}

TEST(StairsRunInfo, RecordsAreStored) {
  const StairsTreadInfo tread = storedAndLoaded(spiralTread(1, -0.25));
  EXPECT_EQ(tread.m_treadType, StairsTreadType::Full);
  // Tread 1 ends at the angle 2 * -0.25 = -0.5, and its riser starts at radius 2.
  EXPECT_NEAR(tread.m_endLine->getEnd(0).x, 2 * std::cos(0.5), 1e-9);
  const StairsRunInfo run = storedAndLoaded(StairsRunInfo(tread, 4));
  // A run started from tread number 4 ends at riser 5, and the clockwise turn shows in m_flipped.
  EXPECT_EQ(std::tuple(run.m_runType, run.m_lastRiser, run.m_flipped), std::tuple(StairsRunInfoType::Spiral, 5, true));
  EXPECT_EQ(run.m_endLineEnds, tread.m_endLine->getEnds());
  EXPECT_NEAR(run.m_bndBox.getMax().u, 6, 1e-9);
}

}  // namespace
