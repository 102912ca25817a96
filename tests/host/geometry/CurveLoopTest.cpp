/*
 * Tests loops of curves: order and storage, orientation and plane, validity, trimming after an
 * offset, and building loops from loose curves. Small helpers make loops of lines whose ids are
 * their positions, so a test can name by id which curves remain and in what order, while corners
 * reduces a loop to its points. Tables hold the chosen cases, and the random tests at the end
 * check properties of outlines made of lines and arcs. Their generators have fixed seeds, so a
 * failure can be repeated.
 */
#include "Orbisk/CurveLoop.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "Orbisk/Plane.h"
#include "Tarvek/Engine.h"
#include "Tarvek/Vectors.h"
#include "host/geometry/Curves.h"

namespace {

using Points = std::vector<XYZ>;

// Lines through the points with the ids 0, 1, 2...
CurveLoop chain(const Points& points) {
  CurveLoop loop;
  // Written as i + 1 < size so that an empty list does not underflow; fewer than two points give
  // an empty loop.
  for (std::size_t i = 0; i + 1 < points.size(); ++i) {
    loop.append(makeOwner<GLine>(points[i], points[i + 1]));
    loop.last()->setId(static_cast<CurveId>(i));
  }
  // Decides from the ends of the curves whether the loop is closed, so a chain that returns to its
  // start counts as closed.
  loop.updateOpenStatus();
  return loop;
}
// Repeats the first point at the end, so n points give n lines, the last of them with the id n -
// 1.
CurveLoop ring(Points points) {
  points.push_back(points.front());
  return chain(points);
}
// Runs counter-clockwise seen from above, starting at the origin. The offset cases rely on this: a
// positive distance then moves a side outwards.
CurveLoop rectangle(double width, double depth) { return ring({{}, {width, 0, 0}, {width, depth, 0}, {0, depth, 0}}); }

// Takes the start of each curve, and for an open loop also the last end. Three lines thus give
// four points when open and three when closed.
Points corners(const CurveLoop& loop) {
  Points result;
  for (const auto& curve : loop.getCurveArray()) result.push_back(curve->getEnd(0));
  if (loop.isOpen() && !loop.isEmpty()) result.push_back(loop.last()->getEnd(1));
  return result;
}
void expectCorners(const CurveLoop& loop, const Points& expected, const std::string& what) {
  const Points actual = corners(loop);
  // Leaves the helper when the numbers differ, so the loop below never reads past the shorter
  // list.
  ASSERT_EQ(actual.size(), expected.size()) << what;
  for (std::size_t i = 0; i < actual.size(); ++i)
    EXPECT_LE(vecDist(actual[i], expected[i]), 1e-9)
        << what << " [" << i << "]: " << actual[i].x << ", " << actual[i].y << ", " << actual[i].z;
}
std::vector<CurveId> ids(const CurveLoop& loop) {
  std::vector<CurveId> result;
  for (const auto& curve : loop.getCurveArray()) result.push_back(curve->getId());
  return result;
}

// Moves each curve by itself, so neighbours no longer meet at their ends; closing these gaps and
// overlaps is what the trimming tests ask for.
CurveLoop offset(const CurveLoop& loop, double distance) {
  CurveLoop result;
  for (const auto& curve : loop.getCurveArray()) {
    result.append(curve->offset(distance));
    result.last()->setId(curve->getId());
  }
  // Copied from the source, because after the offset the ends no longer show whether the loop was
  // closed.
  result.setIsOpen(loop.isOpen());
  return result;
}

TEST(CurveLoop, ListOperations) {
  CurveLoop loop = chain({{}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}});
  EXPECT_EQ(ids(loop), (std::vector<CurveId>{0, 1, 2}));
  // A shift by 1 brings the last curve to the front, and a shift by -1 undoes it.
  loop.shiftCurves(1);
  EXPECT_EQ(ids(loop), (std::vector<CurveId>{2, 0, 1}));
  loop.shiftCurves(-1);
  EXPECT_EQ(ids(loop), (std::vector<CurveId>{0, 1, 2}));
  // Reverses the order as well as the direction of each curve, so the loop now runs from (0, 1, 0)
  // to the origin.
  loop.flip();
  EXPECT_EQ(ids(loop), (std::vector<CurveId>{2, 1, 0}));
  expectCorners(loop, {{0, 1, 0}, {1, 1, 0}, {1, 0, 0}, {}}, "flipped");

  CurveLoop piece = chain({{0, 3, 0}, {0, 2, 0}, {0, 1, 0}});
  // The piece ends at (0, 1, 0), where the flipped loop starts, so it goes in front: its ids 0 and
  // 1 come before 2, 1, 0. The piece is left empty.
  mergeCurveLoopsInPlace(piece, loop, true);
  EXPECT_TRUE(piece.isEmpty());
  EXPECT_EQ(ids(loop), (std::vector<CurveId>{0, 1, 2, 1, 0}));
  // The argument is a position, not an id; here the curve at position 1 also has the id 1.
  EXPECT_EQ(loop.remove(1)->getId(), 1u);
  EXPECT_EQ(loop.copy()->numCurves(), 4);

  Trf flat;
  // Without an x axis the transform would shrink the lines along x to points, so it must fail
  // before it has changed a curve.
  flat.x = {};
  const Points before = corners(loop);
  EXPECT_NE(loop.transformLoop(flat), ErrCode::ok);
  expectCorners(loop, before, "a failed transform changes nothing");
}

TEST(CurveLoop, IsStoredWithItsCurves) {
  CurveLoop loop = rectangle(2, 1);
  // The arc does not join the rectangle. Storing does not mind that and keeps the closed flag as
  // it was.
  loop.append(arc({}, 2, 0, 1));
  LoadContext context;
  const Owner<AObject> loaded = loadObject(storeObject(loop), context);
  const CurveLoop* result = as<CurveLoop>(loaded.get());
  ASSERT_TRUE(result && result->numCurves() == 5);
  EXPECT_FALSE(result->isOpen());
  EXPECT_EQ(result->getCurve(2)->getId(), 2u);
  EXPECT_EQ(result->getCurve(4)->getEnd(1), loop.getCurve(4)->getEnd(1));
  // A loop may hold a null curve in memory, but storing it throws.
  loop.append(nullptr);
  EXPECT_THROW(storeObject(loop), InternalException);
}

TEST(CurveLoop, OpenStatus) {
  EXPECT_TRUE(CurveLoop().isOpen());
  // The last point lies 0.0005 from the first, which still counts as closed; the 0.0006 of the
  // next line does not.
  EXPECT_FALSE(chain({{}, {1, 0, 0}, {1, 1, 0}, {0, 0.0005, 0}}).isOpen());
  EXPECT_TRUE(chain({{}, {1, 0, 0}, {1, 1, 0}, {0, 0.0006, 0}}).isOpen());
}

TEST(CurveLoop, SenseBoundsAndCentroid) {
  EXPECT_TRUE(rectangle(2, 1).isCCW());
  EXPECT_FALSE(rectangle(2, 1).isCCW({0, 0, -1}));
  bool undecided = false;
  // The points lie on one line, so there is no area to give a direction. The answer is false, and
  // the flag tells this apart from clockwise.
  EXPECT_FALSE(ring({{}, {1, 0, 0}, {2, 0, 0}}).isCCW(zAxis, &undecided));
  EXPECT_TRUE(undecided);

  // Without its bulge this loop has no area at all.
  CurveLoop half;
  // A half circle of radius 2 from (7, 5) over the top to (3, 5), closed by the line back. Seen as
  // its end points alone it goes there and back on the same line, so the arc itself must be
  // counted.
  half.append(arc({5, 5, 1}, 2, 0, pi));
  half.append(makeOwner<GLine>(XYZ(3, 5, 1), XYZ(7, 5, 1)));
  half.updateOpenStatus();
  // The flag is still true from the case before, so the call must also reset it.
  EXPECT_TRUE(half.isCCW(zAxis, &undecided));
  EXPECT_FALSE(undecided);
  // The centroid of a half disc lies 4r / (3 pi) from its straight side, which is 8 / (3 pi) for
  // the radius 2.
  EXPECT_LE(vecDist(half.getCentroid(), {5, 5 + 8 / (3 * pi), 1}), 1e-9);
  half.flip();
  EXPECT_FALSE(half.isCCW());
  EXPECT_LE(vecDist(half.getCentroid(), {5, 5 + 8 / (3 * pi), 1}), 1e-9);
  const Outline box = *computeCurveLoopBBox(half);
  // Neither distance can be negative, so a small sum means that both corners fit.
  EXPECT_LE(vecDist(box.getMin(), {3, 5, 1}) + vecDist(box.getMax(), {7, 7, 1}), 1e-9);
  EXPECT_FALSE(computeCurveLoopBBox(CurveLoop()));
}

TEST(CurveLoop, PlaneOfTheCurves) {
  // On the slope the normal is (3, 0, 4) x (0, 1, 0) = (-4, 0, 3), divided by its length 5. A
  // straight chain lies in many planes; the one expected here has the normal that is square to the
  // line, in its vertical plane, and points upwards.
  const struct {
    const char* what;
    CurveLoop loop;
    Err err;
    bool straight;
    XYZ normal;
  } cases[] = {
      {"level", rectangle(2, 1), ErrCode::ok, false, zAxis},
      {"on a slope", ring({{}, {3, 0, 4}, {3, 1, 4}}), ErrCode::ok, false, {-0.8, 0, 0.6}},
      {"straight", chain({{}, {3, 0, 4}, {6, 0, 8}}), ErrCode::ok, true, {-0.8, 0, 0.6}},
      {"in space", ring({{}, {1, 0, 0}, {1, 1, 1}, {0, 1, 0}}), ErrCode::failed, false, {}},
  };
  for (const auto& c : cases) {
    Owner<Plane> plane;
    bool straight = false;
    ASSERT_EQ(c.loop.getPlane(plane, &straight), c.err) << c.what;
    EXPECT_EQ(straight, c.straight) << c.what;
    // When there is no plane, the zero vector stands in, which equals the empty normal of that
    // case.
    EXPECT_LE(vecDist(plane ? plane->getNorm() : XYZ(), c.normal), 1e-9) << c.what;
  }
}

TEST(CurveLoop, Validity) {
  // The two results differ for open chains: isValid accepts them, even one that crosses itself,
  // while checkAndFlipCurveLoops reports them as open.
  const struct {
    const char* what;
    CurveLoop loop;
    bool valid;
    Err check;
  } cases[] = {
      {"rectangle", rectangle(2, 1), true, ErrCode::ok},
      {"open chain", chain({{}, {1, 0, 0}, {1, 1, 0}}), true, ErrCode::openLoop},
      {"open chain that crosses itself", chain({{}, {2, 0, 0}, {2, 1, 0}, {1, -1, 0}}), true, ErrCode::openLoop},
      {"bow tie", ring({{}, {1, 1, 0}, {1, 0, 0}, {0, 1, 0}}), false, ErrCode::loopsCross},
      {"run back on itself", ring({{}, {2, 0, 0}, {1, 0, 0}, {1, 1, 0}}), false, ErrCode::loopsOverlap},
      {"curve of no length", ring({{}, {1, 0, 0}, {1, 0, 0}, {0, 1, 0}}), false, ErrCode::failed},
      {"empty", CurveLoop(), false, ErrCode::noLoops},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(c.loop.isValid(), c.valid) << c.what;
    OwnerArr<CurveLoop> loops;
    // A copy goes in because the check may turn a loop round.
    loops.append(c.loop.copy());
    EXPECT_EQ(checkAndFlipCurveLoops(loops), c.check) << c.what;
  }
  CurveLoop gap = rectangle(2, 1);
  // Removing a side does not renew the open status, so a loop marked as closed now has a gap and
  // is not valid.
  gap.remove(1);
  EXPECT_FALSE(gap.isValid());

  OwnerArr<CurveLoop> clockwise;
  clockwise.append(rectangle(2, 1).copy());
  clockwise[0]->flip();
  // A clockwise loop is no error; the check turns it counter-clockwise in place.
  EXPECT_EQ(checkAndFlipCurveLoops(clockwise), ErrCode::ok);
  EXPECT_TRUE(clockwise[0]->isCCW());
  // This 1 by 2 rectangle starts at the same corner as the 2 by 1 one, so they share parts of
  // their sides along both axes.
  clockwise.append(rectangle(1, 2).copy());
  EXPECT_EQ(checkAndFlipCurveLoops(clockwise), ErrCode::loopsOverlap);
}

TEST(CurveLoop, TrimmedOffsets) {
  // A negative distance moves a counter-clockwise loop inwards. At -1.5 the long sides of the 4 by
  // 2 rectangle pass each other, and at -1 so does the small triangle, so both fail. The short
  // bevel, id 2, disappears because its neighbours now meet at (3, 3), and it is handed over as
  // removed. The sloped run moves sideways and keeps its heights.
  const struct {
    const char* what;
    CurveLoop loop;
    double distance;
    Err err;
    Points corners;
    std::vector<CurveId> removed;
  } cases[] = {
      {"outwards",
       rectangle(4, 2),
       0.5,
       ErrCode::ok,
       {{-0.5, -0.5, 0}, {4.5, -0.5, 0}, {4.5, 2.5, 0}, {-0.5, 2.5, 0}},
       {}},
      {"inwards", rectangle(4, 2), -0.5, ErrCode::ok, {{0.5, 0.5, 0}, {3.5, 0.5, 0}, {3.5, 1.5, 0}, {0.5, 1.5, 0}}, {}},
      {"inwards until nothing is left", rectangle(4, 2), -1.5, ErrCode::curvesDoNotMeet, {}, {}},
      {"triangle turned inside out", ring({{}, {1, 0, 0}, {0, 1, 0}}), -1, ErrCode::curvesDoNotMeet, {}, {}},
      {"open chain keeps its ends",
       chain({{}, {4, 0, 0}, {4, 3, 0}}),
       -1,
       ErrCode::ok,
       {{0, 1, 0}, {3, 1, 0}, {3, 3, 0}},
       {}},
      {"a bevel vanishes",
       ring({{}, {4, 0, 0}, {4, 3.9, 0}, {3.9, 4, 0}, {0, 4, 0}}),
       -1,
       ErrCode::ok,
       {{1, 1, 0}, {3, 1, 0}, {3, 3, 0}, {1, 3, 0}},
       {2}},
      {"a sloped run beside a landing",
       chain({{}, {4, 0, 2}, {7, 0, 2}}),
       1,
       ErrCode::ok,
       {{0, -1, 0}, {4, -1, 2}, {7, -1, 2}},
       {}},
  };
  for (const auto& c : cases) {
    CurveLoop loop = offset(c.loop, c.distance);
    // Taken after the offset: when trimming fails, the loop must still be exactly as it was handed
    // in.
    const Points before = corners(loop);
    OwnerArr<GCurve> removed;
    // The last argument tells whether the last and the first curve must meet as well.
    ASSERT_EQ(loop.trimCurvesToNbrs({}, &removed, !loop.isOpen()), c.err) << c.what;
    expectCorners(loop, c.err ? before : c.corners, c.what);
    std::vector<CurveId> removedIds;
    for (const auto& curve : removed) removedIds.push_back(curve->getId());
    EXPECT_EQ(removedIds, c.removed) << c.what;
  }
}

// After the offset the line meets the helix in plan only, on its second turn.
TEST(CurveLoop, TrimmingFindsTheTurnOfAHelix) {
  CurveLoop loop;
  // The helix has radius 2, rises by half its angle and ends after one turn and a quarter, at the
  // height 5 pi / 4 where the line starts.
  loop.append(GCylindricalHelix::create({}, {1, 0, 0}, zAxis, 2, 0.5, 0, 5 * pi / 2));
  loop.append(makeOwner<GLine>(XYZ(0, 2, 5 * pi / 4), XYZ(0, 4, 5 * pi / 4)));
  loop = offset(loop, 0.5);
  ASSERT_EQ(loop.trimCurvesToNbrs({}, nullptr, false), ErrCode::ok);
  // The offset gives the helix the radius 2.5 and puts the line at x = 0.5, so they meet in plan
  // where the cosine is 0.5 / 2.5. The first turn passes there too, but far from the old end,
  // hence the added full turn.
  const double angle = twoPi + std::acos(0.5 / 2.5);
  EXPECT_NEAR(loop.first()->getEndParam(1), angle, 1e-9);
  // Each curve keeps its own height at the meeting point: the helix has half the angle, the line
  // its old 5 pi / 4. The y value is the root of 2.5² - 0.5² = 6.
  EXPECT_LE(vecDist(loop.first()->getEnd(1), {0.5, std::sqrt(6.), angle / 2}), 1e-9);
  EXPECT_LE(vecDist(loop.last()->getEnd(0), {0.5, std::sqrt(6.), 5 * pi / 4}), 1e-9);
}

class PairTag : public GapTagHelper {
 public:
  // Puts both neighbours into the id, so the test can see between which two curves a joining line
  // was put, and in which order.
  CurveId getGapTag(CurveId before, CurveId after) const override { return 100 * before + after; }
};

TEST(CurveLoop, ParallelNeighboursAreJoinedOnlyWhenAskedTo) {
  const auto parallel = [] {
    CurveLoop loop;
    loop.append(makeOwner<GLine>(XYZ(), XYZ(4, 0, 0)));
    // Runs back at a distance of 1, so the two lines never meet, however far they are extended.
    loop.append(makeOwner<GLine>(XYZ(4, 1, 0), XYZ(0, 1, 0)));
    loop.first()->setId(3);
    loop.last()->setId(5);
    return loop;
  };
  CurveLoop loop = parallel();
  EXPECT_EQ(loop.trimCurvesToNbrs({}, nullptr, true), ErrCode::curvesDoNotMeet);
  EXPECT_EQ(loop.numCurves(), 2);
  const PairTag tags;
  ASSERT_EQ(loop.trimCurvesToNbrs({true, &tags}, nullptr, true), ErrCode::ok);
  // Closed, the loop needs a join at both places: 305 between curves 3 and 5, and 503 on the way
  // back from 5 to 3.
  EXPECT_EQ(ids(loop), (std::vector<CurveId>{3, 305, 5, 503}));
  loop.updateOpenStatus();
  EXPECT_TRUE(loop.isValid() && !loop.isOpen());
  CurveLoop open = parallel();
  // An open loop gets just the join between the two, and without a tag helper that line has no id.
  ASSERT_EQ(open.trimCurvesToNbrs({true}, nullptr, false), ErrCode::ok);
  EXPECT_EQ(ids(open), (std::vector<CurveId>{3, noCurveId, 5}));
}

TEST(CurveLoop, NearlyParallelNeighboursHaveNoCorner) {
  CurveLoop loop = chain({{}, {4, 0, 0}, {8, 1e-5, 0}});
  // The second line rises by 1e-5 over a length of 4. Lifted by 0.1, it would cross the first only
  // some 40000 away, so that crossing must not be taken for a corner.
  loop.last()->move({0, 0.1, 0});
  EXPECT_EQ(loop.trimCurvesToNbrs({}, nullptr, false), ErrCode::curvesDoNotMeet);
  ASSERT_EQ(loop.trimCurvesToNbrs({true}, nullptr, false), ErrCode::ok);
  expectCorners(loop, {{}, {4, 0, 0}, {4, 0.1, 0}, {8, 0.10001, 0}}, "joined by a line");
}

// Pieces of one rail that were lifted by different heights.
TEST(CurveLoop, PiecesOfARailMeetWhereTheirSlopesCross) {
  CurveLoop rail = chain({{}, {4, 0, 2}, {8, 0, 2}});
  // The first piece now has the height 0.5 + x / 2 and reaches the 2 of the second at x = 3. It is
  // cut back to there, and the second is extended to meet it.
  rail.first()->move({0, 0, 0.5});
  ASSERT_EQ(rail.trimCurvesToNbrs({}, nullptr, false), ErrCode::ok);
  expectCorners(rail, {{0, 0, 0.5}, {3, 0, 2}, {8, 0, 2}}, "crossing slopes");

  CurveLoop step = chain({{}, {4, 0, 0}, {8, 0, 0}});
  // Both pieces are level, so their slopes never cross; the second must keep its start at (4, 0,
  // 1).
  step.last()->move({0, 0, 1});
  ASSERT_EQ(step.trimCurvesToNbrs({}, nullptr, false), ErrCode::ok);
  expectCorners(step, {{}, {4, 0, 1}, {8, 0, 1}}, "a jump in height stays");
}

TEST(CurveLoop, AggregatesWhatContinues) {
  // The curves 5, 0 and 1 lie on one line across the seam of the loop. They become one curve with
  // the id 5 that starts at the origin, so the loop now begins with curve 2.
  CurveLoop loop = ring({{1, 0, 0}, {2, 0, 0}, {3, 0, 0}, {3, 1, 0}, {0, 1, 0}, {}});
  loop.aggregateAdjacentCurves();
  EXPECT_EQ(ids(loop), (std::vector<CurveId>{2, 3, 4, 5}));
  expectCorners(loop, {{3, 0, 0}, {3, 1, 0}, {0, 1, 0}, {}}, "closed");

  CurveLoop circle;
  circle.append(arc({}, 2, 0, 2));
  // Continues the first arc, but with parameters one turn further on. Joined, they must run from 0
  // to 5 and not to 5 + 2 pi.
  circle.append(arc({}, 2, 2 + twoPi, 5 + twoPi));
  circle.aggregateAdjacentCurves();
  ASSERT_EQ(circle.numCurves(), 1);
  EXPECT_NEAR(circle.first()->getEndParam(1), 5, 1e-12);
  // Fills the rest of the circle, so a single curve of exactly one full turn must remain.
  circle.append(arc({}, 2, 5, twoPi));
  circle.setIsOpen(false);
  circle.aggregateAdjacentCurves();
  ASSERT_EQ(circle.numCurves(), 1);
  EXPECT_DOUBLE_EQ(circle.first()->getEndParams().length(), twoPi);
}

TEST(CurveLoop, FlipsSingleCurvesToMakeContinuous) {
  CurveLoop loop = chain({{}, {1, 0, 0}, {1, 1, 0}, {5, 1, 0}});
  // Only the middle line keeps its direction, and the result must follow it.
  loop.getCurve(0)->flip();
  loop.getCurve(2)->flip();
  EXPECT_TRUE(loop.flipCurvesToMakeContinuous());
  expectCorners(loop, {{}, {1, 0, 0}, {1, 1, 0}, {5, 1, 0}}, "joined");
  // The remaining lines have no end in common, so turning them cannot join them.
  loop.remove(1);
  EXPECT_FALSE(loop.flipCurvesToMakeContinuous());
}

TEST(CurveLoop, LooseCurvesThatCannotBeJoined) {
  OwnerArr<CurveLoop> loops;
  OwnerArr<GCurve> curves = rectangle(1, 1).relinquishCurves();
  // Lies far from the rectangle, and this one curve makes the whole call fail; so does the null
  // entry that replaces it below.
  curves.append(makeOwner<GLine>(XYZ(9, 9, 0), XYZ(9.002, 9, 0)));
  EXPECT_EQ(getCurveLoopsFromCurves(curves, loops), ErrCode::failed);
  curves.back() = nullptr;
  EXPECT_EQ(getCurveLoopsFromCurves(curves, loops), ErrCode::failed);
}

// A closed outline of lines and arcs around the origin, with ids from `firstId` on.
OwnerArr<GCurve> randomOutline(std::mt19937& random, const XYZ& centre, CurveId firstId) {
  const auto number = [&](double from, double to) { return std::uniform_real_distribution<>(from, to)(random); };
  // Gives 3 to 8 corners.
  const int count = 3 + static_cast<int>(number(0, 6));
  Points points;
  for (int i = 0; i < count; ++i) {
    // The random part is below a third of a step, so the corners stay in counter-clockwise order
    // around the centre.
    const double angle = twoPi * (i + number(0, 0.3)) / count, radius = number(4, 5);
    points.push_back(centre + XYZ(radius * std::cos(angle), radius * std::sin(angle), 0));
  }
  OwnerArr<GCurve> curves;
  for (std::size_t i = 0; i < points.size(); ++i) {
    const XYZ &p = points[i], &q = points[(i + 1) % points.size()];
    // Points to the right of the way from p to q, which is away from the centre. An arc thus
    // bulges outwards by 5 to 20 percent of its chord.
    const XYZ out = vecCross(q - p, zAxis) * number(0.05, 0.2);
    if (number(0, 1) < 0.5)
      curves.append(makeOwner<GLine>(p, q));
    else
      curves.append(GArc::create3PntArc(p, (p + q) / 2 + out, q));
    curves.back()->setId(firstId + static_cast<CurveId>(i));
  }
  return curves;
}

// However loose curves are shuffled and reversed, the same loops come out, each in the direction of its first curve.
TEST(CurveLoop, ShuffledCurvesGiveTheSameLoops) {
  std::mt19937 random(11);
  for (int round = 0; round < 300; ++round) {
    OwnerArr<GCurve> curves;
    // The centres are 100 apart while the outlines reach little more than 5 from them, so they
    // never touch. The hundreds of an id tell its outline, and the rest its place in it.
    for (const CurveId firstId : {0u, 100u, 200u})
      for (auto& curve : randomOutline(random, {30000. + firstId, 5000, 0}, firstId)) curves.append(std::move(curve));
    const std::size_t count = curves.size();
    std::shuffle(curves.begin(), curves.end(), random);
    for (auto& curve : curves)
      if (random() % 2) curve->flip();

    OwnerArr<CurveLoop> loops;
    ASSERT_EQ(getCurveLoopsFromCurves(curves, loops), ErrCode::ok);
    ASSERT_EQ(loops.count(), 3);
    // The first loop starts with the first curve that was given.
    EXPECT_EQ(loops[0]->first()->getId(), curves[0]->getId());
    std::size_t total = 0;
    for (const auto& loop : loops) {
      EXPECT_FALSE(loop->isOpen());
      EXPECT_TRUE(loop->isValid());
      total += static_cast<std::size_t>(loop->numCurves());
      const CurveId firstId = loop->first()->getId();
      // Finds the given curve with which the loop starts. Equal start points mean that this curve
      // was not turned, so it sets the direction of the loop.
      const auto given =
          std::find_if(curves.begin(), curves.end(), [&](const auto& c) { return c->getId() == firstId; });
      EXPECT_LE(vecDist((*given)->getEnd(0), loop->first()->getEnd(0)), 1e-9);
      // The ids run counter-clockwise, so a clockwise loop must count down.
      const int step = loop->isCCW() ? 1 : -1, size = loop->numCurves();
      for (int i = 0; i < size; ++i) {
        // The added size keeps the sum from becoming negative. With five curves, a start at 1 and
        // a step of -1, the ids are 1, 0, 4, 3, 2.
        const int expected = (static_cast<int>(firstId % 100) + step * i + size) % size;
        EXPECT_EQ(static_cast<int>(loop->getCurve(i)->getId() % 100), expected);
      }
    }
    // Together with the checks above, this shows that no curve was lost or used twice.
    EXPECT_EQ(total, count);
  }
}

// Offset outlines are joined by trimming, whatever their place; the result lies beside the source.
TEST(CurveLoop, TrimmedOffsetsAreJoinedLoops) {
  std::mt19937 random(5);
  for (int round = 0; round < 500; ++round) {
    // Odd rounds lie far from the origin, where rounding is coarser. The sign of the distance
    // changes every two rounds, so four rounds cover both places in both directions.
    const XYZ centre = round % 2 ? XYZ(40000, -20000, 10) : XYZ();
    OwnerArr<CurveLoop> loops;
    ASSERT_EQ(getCurveLoopsFromCurves(randomOutline(random, centre, 0), loops), ErrCode::ok);
    const double distance = round % 4 < 2 ? 0.25 : -0.25;
    // The curves were given unturned, so the loop is counter-clockwise and a positive distance
    // moves it outwards.
    CurveLoop moved = offset(*loops[0], distance);
    ASSERT_EQ(moved.trimCurvesToNbrs({}, nullptr, true), ErrCode::ok) << round;
    EXPECT_TRUE(moved.isValid() && moved.isCCW()) << round;
    for (const auto& curve : moved.getCurveArray()) {
      // The middle of a trimmed curve must still be at the offset distance from the nearest source
      // curve; a curve extended the wrong way would fail this.
      const XYZ middle = curve->evaluate(0.5, true);
      double nearest = 1e9;
      for (const auto& source : loops[0]->getCurveArray())
        nearest = std::min(nearest, source->closestPoint(middle, false).distance);
      EXPECT_NEAR(nearest, std::abs(distance), 1e-6) << round;
    }
  }
}

}  // namespace
