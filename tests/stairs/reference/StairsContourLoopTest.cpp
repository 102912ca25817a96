/*
 * Builds contour loops of treads and landings from riser and boundary curves and checks their
 * items, face, height, riser numbers and warnings. Boundaries are passed as owned loops, and the
 * tests also check which arguments are taken over and which stay with the caller. Warnings pile up
 * outside the loops until takeWarnings() collects them, so tests that compare them empty the list
 * first.
 */
#include "layout/StairsContourLoop.h"

#include <gtest/gtest.h>

#include "fixtures/Loops.h"

namespace {
// A tread from y = 0 to 1, between risers at the heights; the left boundary may be left out.
StairsContourLoop tread(double height1, double height2, bool clockwise = false) {
  Owner<CurveLoop> lower = owned(polyline({{0, 0, 0}, {4, 0, 0}})), right = owned(polyline({{4, 0, 0}, {4, 1, 0}})),
                   upper = owned(polyline({{4, 1, 0}, {0, 1, 0}})), left = owned(polyline({{0, 1, 0}, {0, 0, 0}}));
  if (clockwise) {
    // Flipping each part and swapping the sides keeps the parts end to end: the lower riser now
    // ends at (0,0), where the flipped left side begins.
    for (CurveLoop* part : {lower.get(), right.get(), upper.get(), left.get()}) part->flip();
    std::swap(left, right);
  }
  return {lower, height1, upper, height2, right, left, false, true};
}

// Reads one corner, which is enough for a level face.
double heightOf(const Face& face) { return face.getFirstLoop()->first()->getEnd(0).z; }

TEST(StairsContourLoop, HasAFaceAtItsFirstRiser) {
  takeWarnings();
  const StairsContourLoop loop = tread(1, 1.5);
  EXPECT_TRUE(loop.isValid());
  EXPECT_EQ(loop.getItems().count(), 2);
  EXPECT_EQ(show(loop.getContour()), "(0,0,0)-(4,0,0)-(4,1,0)-(0,1,0)-(0,0,0)");
  ASSERT_TRUE(loop.getTreadFace());
  EXPECT_EQ(heightOf(*loop.getTreadFace()), 1);
  int state = WithinState::outside;
  // The point is at height 7 while the face is at 1, so only its place in plan decides.
  loop.getTreadFace()->pntxyzWithinFace({2, 0.5, 7}, 1e-9, state);
  EXPECT_EQ(state, WithinState::inside);
  // Set to the opposite of the expected result before each call, so that a call which leaves it
  // alone would fail.
  bool flat = true;
  EXPECT_EQ(loop.getTreadHeight(&flat), 1);
  EXPECT_FALSE(flat);
  tread(3, 3).getTreadHeight(&flat);
  EXPECT_TRUE(flat);
  EXPECT_TRUE(takeWarnings().empty());
}

TEST(StairsContourLoop, AClockwiseOneIsReported) {
  takeWarnings();
  const StairsContourLoop loop = tread(1, 1.5, true);
  // The wrong direction is only reported; the face is still made.
  EXPECT_TRUE(loop.getTreadFace());
  EXPECT_EQ(takeWarnings(),
            std::vector<std::string>{"The StairsContourLoop is invalid because of the curve loop is not CCW."});
}

TEST(StairsContourLoop, FindsTheRiserOfACurve) {
  OwnerArr<StairsContourItem> items;
  const auto add = [&](const std::vector<XYZ>& riser, const std::vector<XYZ>& boundary, double height) {
    Owner<CurveLoop> r = owned(polyline(riser)), b = owned(polyline(boundary));
    items.append(makeOwner<StairsContourItem>(r, height, b));
  };
  add({{0, 0, 0}, {2, -1, 0}, {4, 0, 0}}, {{4, 0, 0}, {4, 1, 0}, {4, 2, 0}, {4, 3, 0}}, 5);
  add({{4, 3, 0}, {0, 3, 0}}, {{0, 3, 0}, {0, 0, 0}}, 6);
  StairsContourLoop loop(items, false, true);
  // The loop takes the items over and leaves the caller's array empty.
  EXPECT_TRUE(items.empty());
  takeWarnings();
  // Until the first riser number is set there is no answer but -1, with a warning.
  EXPECT_EQ(loop.getRiserNumAtCurve(0), -1);
  EXPECT_EQ(takeWarnings(), std::vector<std::string>{"Not a valid tread loop."});
  loop.setFirstRiserNum(12);
  // Curves are counted through the items, risers before boundaries: 0 and 1 are the first riser, 2
  // to 4 its boundary, 5 the second riser and 6 its boundary. Index 7 is past the end and also
  // gives -1.
  const int numbers[] = {12, 12, -1, -1, -1, 13, -1, -1};
  for (int i = 0; i < 8; ++i) EXPECT_EQ(loop.getRiserNumAtCurve(i), numbers[i]) << i;
  double height = 0;
  loop.getRiserNumAtCurve(5, &height);
  EXPECT_EQ(height, 6);
  loop.getRiserNumAtCurve(-1, &height);
  // An index without a riser overwrites the height too, so the 6 from the call before does not
  // remain.
  EXPECT_EQ(height, -1e30);
}

TEST(StairsContourLoop, ALandingIsCutSoThatItHasTwoRisers) {
  const std::vector<XYZ> corners{{0, 0, 0}, {2, 0, 0}, {4, 0, 0}, {4, 2, 0},
                                 {4, 4, 0}, {2, 4, 0}, {0, 4, 0}, {0, 2, 0}};
  Owner<CurveLoop> none, outline = owned(closedPolyline(corners));
  const StairsContourLoop free(none, 1, outline, 3);
  ASSERT_TRUE(free.isValid());
  EXPECT_TRUE(free.isLanding());
  // Without a riser, the outline itself is cut. The first piece passes the corner at x = 2 and
  // ends at 2.5, within an edge, and has the outline's height 3, not the 1 given for the missing
  // riser.
  EXPECT_EQ(show(free.getItems()[0]->getRiserCurves()), "(0,0,0)-(2,0,0)-(2.5,0,0)");
  EXPECT_EQ(free.getItems()[0]->getHeight(), 3);

  Owner<CurveLoop> riser = owned(polyline({{0, 0, 0}, {4, 0, 0}})),
                   rest = owned(polyline({{4, 0, 0}, {4, 4, 0}, {0, 4, 0}, {0, 0, 0}}));
  const StairsContourLoop joined(riser, 2.5, rest, 3);
  ASSERT_TRUE(joined.isValid());
  // A given riser is kept whole and sets the tread height, 2.5, though the rest is at 3.
  EXPECT_EQ(show(joined.getItems()[0]->getRiserCurves()), "(0,0,0)-(4,0,0)");
  EXPECT_EQ(joined.getTreadHeight(), 2.5);
  EXPECT_TRUE(joined.getTreadFace());
}

TEST(StairsContourLoop, APlainOutlineHasNoItems) {
  Owner<CurveLoop> none1, none2, none3, outline = owned(closedPolyline({{0, 0, 2}, {4, 0, 2}, {0, 4, 2}}));
  const StairsContourLoop loop(none1, 0, none2, 0, outline, none3, false, false);
  EXPECT_TRUE(outline) << "it takes a copy";
  EXPECT_TRUE(loop.isValid());
  EXPECT_TRUE(loop.getItems().empty());
  ASSERT_TRUE(loop.getTreadFace());
  // With no risers, the height comes from the outline's own z, not from the zeros passed in.
  EXPECT_EQ(heightOf(*loop.getTreadFace()), 2);
}

TEST(StairsContourLoop, IsNotValidWithoutRisers) {
  takeWarnings();
  OwnerArr<StairsContourItem> one;
  Owner<CurveLoop> riser = owned(polyline({{0, 0, 0}, {4, 0, 0}})), none1, none2, none3;
  one.append(makeOwner<StairsContourItem>(riser, 1, none1));
  EXPECT_FALSE(StairsContourLoop(one, false, true).isValid());
  // Refused items stay with the caller, unlike those of a valid loop.
  EXPECT_EQ(one.count(), 1);
  EXPECT_FALSE(StairsContourLoop(none1, 0, none2, 0, none3, none3, false, false).isValid());
  const StairsContourLoop loop(none1, 0, none2, 0, none3, none3, false, true);
  // An invalid loop can still be asked for its height: it gives 0 and adds a warning.
  EXPECT_EQ(loop.getTreadHeight(), 0);
  EXPECT_EQ(takeWarnings(),
            (std::vector<std::string>{"The number of StairsContourItem is too small!", "Invalid arguments.",
                                      "Invalid argument : pRiser1Curves!!", "Uninitialized StairsContourLoop."}));
}
}  // namespace
