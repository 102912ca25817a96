/*
 * Checks how curves joined at their ends pull each other along. A test builds its own
 * SquareOnLevel, whose four corners are already joined, then adds, attaches, moves or redraws
 * curves. It reads the result from the neighbours' ends and from the size of the joint at an end.
 * No test here regenerates after a change, so a joint has to bring its curves along during the
 * very call that changes one of them.
 */
#include "host/velkin/SketchUser.h"

namespace {

Owner<GCurve> line(const XYZ& start, const XYZ& end) { return makeOwner<GLine>(start, end); }
// Counts the curve's own end too: an ordinary corner of the square gives 2, and an end that is
// joined to nothing gives 0, not 1.
std::size_t jointSize(const CurveElem& curve, int end) {
  return curve.getCurveDriver()->getElemsAtControlJoin(end).size();
}

TEST(CurveJoint, ListsAllItsEndsInOrderOfJoining) {
  SquareOnLevel square;
  CurveElem& diagonal = *square.addCurve(line({0, 0, 0}, {5, 5, 0}));
  EXPECT_EQ(diagonal.attachToElem(0, square.side(0), 0), ErrCode::ok);
  // Attaching to side 0 is enough to join side 3 as well, because those two already share the
  // corner at (0, 0). The end that was attached comes first in the list, and the list reads the
  // same from whichever member is asked.
  const Arr<EndInfo> expected{{diagonal.getId(), 0}, {square.side(0).getId(), 0}, {square.side(3).getId(), 1}};
  EXPECT_EQ(diagonal.getCurveDriver()->getElemsAtControlJoin(0), expected);
  EXPECT_EQ(square.side(3).getCurveDriver()->getElemsAtControlJoin(1), expected);

  square.side(0).move({0, -1, 0});
  EXPECT_EQ(diagonal.getGeomCurve()->getEnd(0), XYZ(0, -1, 0));
  EXPECT_EQ(square.end(3), XYZ(0, -1, 0));

  // Naming the diagonal as partner takes side 0 out of the whole joint, not just out of a pair:
  // side 0 drops to 0, while the diagonal and side 3 still hold each other.
  EXPECT_TRUE(square.side(0).detachFrom(0, diagonal, 0));
  EXPECT_EQ(jointSize(square.side(0), 0), 0u);
  EXPECT_EQ(jointSize(diagonal, 0), 2u);
  square.document.deleteElementAndChildren(diagonal.getId());
  EXPECT_EQ(jointSize(square.side(3), 1), 0u);  // a joint of one end is none
}

TEST(CurveJoint, EndsThatLieApartDoNotJoin) {
  SquareOnLevel square;
  CurveElem& loose = *square.addCurve(line({0, 0, 0}, {5, 5, 0}));
  // End 1 of the line is at (5, 5, 0) and side 0 starts at (0, 0, 0). Attaching does not pull
  // distant ends together; it is refused and leaves no joint behind. An end number of 2 is refused
  // too.
  EXPECT_NE(loose.attachToElem(1, square.side(0), 0), ErrCode::ok);
  EXPECT_NE(loose.attachToElem(2, square.side(0), 0), ErrCode::ok);
  EXPECT_EQ(jointSize(loose, 1), 0u);
}

TEST(CurveJoint, StaysAtItsPointWhenACurveIsFlipped) {
  SquareOnLevel square;
  // Side 1 now runs from (10, 10) to (10, 0), so its end 1 must hold the joint with side 0 that
  // its end 0 held before. Had the joints kept their end numbers, the move below would drag the
  // wrong neighbours.
  square.side(1).flipCurveWithJoins();
  EXPECT_EQ(square.start(1), XYZ(10, 10, 0));
  square.side(1).move({3, 0, 0});
  EXPECT_EQ(square.end(0), XYZ(13, 0, 0));
  EXPECT_EQ(square.start(2), XYZ(13, 10, 0));
}

TEST(CurveJoint, AutoJoinBringsNearEndsTogether) {
  SquareOnLevel square;
  // The gap to the next curve is 0.002 here and is closed. Between the other two curves it is
  // 0.01, which is beyond the reach of autoJoin, so those ends stay free while the call still
  // succeeds.
  CurveElem& near = *square.addCurve(line({20, 0, 0}, {30, 0.002, 0}));
  CurveElem& other = *square.addCurve(line({30, 0, 0}, {30, 10, 0}));
  CurveElem& far = *square.addCurve(line({30, 10.01, 0}, {20, 10, 0}));
  ASSERT_EQ(autoJoin(&square.document, false, {near.getId(), other.getId(), far.getId()}), ErrCode::ok);
  EXPECT_EQ(near.getGeomCurve()->getEnd(1), other.getGeomCurve()->getEnd(0));
  EXPECT_EQ(jointSize(other, 0), 2u);
  EXPECT_EQ(jointSize(other, 1), 0u);
  // An id that belongs to no curve makes the call fail.
  EXPECT_EQ(autoJoin(&square.document, false, {square.user->getId()}), ErrCode::failed);
}

TEST(CurveJoint, AnArcFollowsOnItsCircleOrKeepsItsDirectionAtTheOtherEnd) {
  SquareOnLevel square;
  // Half a circle from (0, 20) over (5, 25) to (10, 20), and a line from there.
  CurveElem& arc = *square.addCurve(GArc::create3PntArc({0, 20, 0}, {5, 25, 0}, {10, 20, 0}));
  CurveElem& stem = *square.addCurve(line({10, 20, 0}, {10, 15, 0}));
  ASSERT_EQ(arc.attachToElem(1, stem, 0), ErrCode::ok);

  // The new point is 5 from the centre (5, 20), just as the old one was, so the arc keeps its
  // circle and only becomes shorter.
  CDUtil::setLineEnds(stem, {5, 25, 0}, {10, 15, 0});
  const auto* onCircle = as<GArc>(arc.getGeomCurve());
  EXPECT_TRUE(vecAlmostEqual(onCircle->getCenter(), {5, 20, 0}));
  EXPECT_TRUE(vecAlmostEqual(onCircle->getEnd(1), {5, 25, 0}));

  // (10, 30) is off the circle. The arc keeps its start (0, 20) and its direction there, straight
  // up, so the centre must lie at height 20 and as far from the start as from the new point: (10,
  // 20), with radius 10.
  CDUtil::setLineEnds(stem, {10, 30, 0}, {10, 15, 0});  // twice as far from the other end
  const auto* larger = as<GArc>(arc.getGeomCurve());
  EXPECT_NEAR(larger->getRadius(), 10, 1e-9);
  EXPECT_TRUE(vecAlmostEqual(larger->getEnd(0), {0, 20, 0}));
  EXPECT_TRUE(vecAlmostEqual(larger->getEnd(1), {10, 30, 0}));

  for (const double y : {17., 20.}) CDUtil::setLineEnds(stem, {10, y, 0}, {10, 15, 0});  // along its tangent, and back
  const auto* again = as<GArc>(arc.getGeomCurve());
  EXPECT_TRUE(vecAlmostEqual(again->getCenter(), {5, 20, 0}));
  // The lower half of the circle has the same centre and ends, so only the middle point shows that
  // the arc is again the upper one.
  EXPECT_TRUE(vecAlmostEqual(again->evaluate(0.5, true), {5, 25, 0}));
}

TEST(CurveJoint, ALineThatRestsInsideACurveKeepsItsOwnLine) {
  SquareOnLevel square;
  CurveElem& post = *square.addCurve(line({10, 4, 0}, {15, 4, 0}));
  ASSERT_EQ(post.attachToElem(0, square.side(1), EndInfo::inside), ErrCode::ok);
  // The post may only slide along its own line y = 4. Side 1 now passes that height at 4/10 of its
  // length, so x = 5 + 0.4 * 5 = 7.
  CDUtil::setLineEnds(square.side(1), {5, 0, 0}, {10, 10, 0});
  EXPECT_TRUE(vecAlmostEqual(post.getGeomCurve()->getEnd(0), {7, 4, 0}));
  CDUtil::setLineEnds(square.side(1), {10, 0, 0}, {10, 10, 0});
  EXPECT_TRUE(vecAlmostEqual(post.getGeomCurve()->getEnd(0), {10, 4, 0}));
  CDUtil::setLineEnds(square.side(1), {12, 5, 0}, {12, 10, 0});  // beside which it does not lie
  EXPECT_TRUE(vecAlmostEqual(post.getGeomCurve()->getEnd(0), {10, 4, 0}));
  // With no point of side 1 at y = 4, the post keeps its last end and the joint is given up.
  EXPECT_EQ(jointSize(post, 0), 0u);
}

TEST(CurveJoint, ALineThatIsDrawnFromItsOtherEndLeavesEachJointAtItsPoint) {
  SquareOnLevel square;
  // The same two points in reverse order. The joint is matched by place and not by end number, so
  // side 0 stays put and is from now on held by end 1 of side 1, as the next change shows by
  // moving that end to (12, 0).
  CDUtil::setLineEnds(square.side(1), {10, 10, 0}, {10, 0, 0});
  EXPECT_EQ(square.end(0), XYZ(10, 0, 0));
  CDUtil::setLineEnds(square.side(1), {10, 10, 0}, {12, 0, 0});
  EXPECT_EQ(square.end(0), XYZ(12, 0, 0));
}

TEST(CurveJoint, ACurveThatWouldVanishLeavesTheJoint) {
  SquareOnLevel square;
  // Following would put both ends of side 0 at (0, 0, 0) and leave it without length. It keeps its
  // old end instead, and the joint is dissolved on both sides.
  CDUtil::setLineEnds(square.side(1), {0, 0, 0}, {10, 10, 0});  // onto the start of side 0
  EXPECT_EQ(square.end(0), XYZ(10, 0, 0));
  EXPECT_EQ(jointSize(square.side(0), 1), 0u);
  EXPECT_EQ(jointSize(square.side(1), 0), 0u);
}

}  // namespace
