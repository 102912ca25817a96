#include "curves/MovedOutline.h"

#include <gtest/gtest.h>

#include "fixtures/Loops.h"

namespace {

class NeighbourTags : public GapTagHelper {
 public:
  CurveId getGapTag(CurveId before, CurveId after) const override { return 100 * before + after; }
};

struct Moved {
  int edge;
  double inwards;
};

std::string idsIn(const CurveLoop& loop) {
  std::string text;
  for (const auto& curve : loop.getCurveArray()) text += (text.empty() ? "" : " ") + std::to_string(curve->getId());
  return text;
}

std::string moveEdges(CurveLoop outline, const std::vector<Moved>& edges) {
  std::vector<bool> isMoved(static_cast<std::size_t>(outline.numCurves()));
  for (const auto& [edge, inwards] : edges) {
    outline.getCurveArray()[edge] = outline.getCurve(edge)->offset(-inwards);
    isMoved[static_cast<std::size_t>(edge)] = true;
  }
  const NeighbourTags tags;
  const Err err = closeMovedOutline(outline, isMoved, &tags);
  return err ? "none" : show(outline) + " " + idsIn(outline);
}

// A landing from x = 0 on, whose first edge is the riser of the run below it. The others end at the run's left side.
CurveLoop landing(const std::vector<XYZ>& atLeft) {
  std::vector<XYZ> points{{0, 3, 0}, {0, 0, 0}, {4, 0, 0}, {4, 6, 0}};
  points.insert(points.end(), atLeft.begin(), atLeft.end());
  return closedPolyline(points);
}

TEST(MovedOutline, EdgesMeetWhatIsLeftOfTheirNeighbours) {
  const CurveLoop stepped = landing({{1, 6, 0}, {1, 3, 0}}), slanted = landing({{3, 6, 0}, {1, 3, 0}});
  const CurveLoop corner = closedPolyline({{0, 3, 0}, {0, 0, 0}, {4, 0, 0}, {4, 4, 0}, {1, 4, 0}, {1, 3, 0}});
  const CurveLoop reentrant = closedPolyline({{0, 3, 0}, {0, 0, 0}, {-1, -1, 0}, {2, -4, 0}, {6, 0, 0}, {6, 3, 0}});
  const CurveLoop narrowWell = closedPolyline({{0, 3, 0}, {0, 0, 0}, {4, 0, 0}, {4, 6.3, 0}, {0, 6.3, 0}, {0, 3.3, 0}});
  const CurveLoop staggered =
      closedPolyline({{0, 3, 0}, {0, 0, 0}, {4, 0, 0}, {4, 6.1, 0}, {1, 6.1, 0}, {1, 3.1, 0}, {0, 3.1, 0}});
  const CurveLoop jog = closedPolyline({{-0.2, 6, 0}, {-0.2, 3.1, 0}, {0, 3, 0}, {0, 0, 0}, {4, 0, 0}, {4, 6, 0}});
  const CurveLoop post =
      closedPolyline({{0, 3, 0}, {0, 0, 0}, {1, 0, 0}, {1, 0.3, 0}, {2, 0.3, 0}, {2, 0, 0}, {4, 0, 0}, {4, 3, 0}});
  const struct {
    const char* what;
    const CurveLoop& outline;
    std::vector<Moved> edges;
    const char* expected;
  } cases[] = {
      {"the neighbours are cut",
       stepped,
       {{0, 0.5}},
       "(0.5,3,0)-(0.5,0,0)-(4,0,0)-(4,6,0)-(1,6,0)-(1,3,0)-(0.5,3,0) 1 2 3 4 5 6"},
      {"the neighbours are lengthened",
       stepped,
       {{0, -0.5}},
       "(-0.5,3,0)-(-0.5,0,0)-(4,0,0)-(4,6,0)-(1,6,0)-(1,3,0)-(-0.5,3,0) 1 2 3 4 5 6"},
      {"a line joins the riser to a parallel edge behind the one that it has passed",
       stepped,
       {{0, 1.5}},
       "(1.5,3,0)-(1.5,0,0)-(4,0,0)-(4,6,0)-(1,6,0)-(1,3,0)-(1.5,3,0) 1 2 3 4 5 501"},
      {"the riser meets the next edge",
       slanted,
       {{0, 1.5}},
       "(1.5,3.75,0)-(1.5,0,0)-(4,0,0)-(4,6,0)-(3,6,0)-(1.5,3.75,0) 1 2 3 4 5"},
      {"two risers pass the edges between them",
       corner,
       {{0, 1.5}, {3, 1.1}},
       "(1.5,2.9,0)-(1.5,0,0)-(4,0,0)-(4,2.9,0)-(1.5,2.9,0) 1 2 3 4"},
      {"a line leads to the side that the riser leaves behind at an inner corner",
       reentrant,
       {{0, 0.5}},
       "(0.5,3,0)-(0.5,0,0)-(0,0,0)-(-1,-1,0)-(2,-4,0)-(6,0,0)-(6,3,0)-(0.5,3,0) 1 102 2 3 4 5 6"},
      {"lines lead two risers back to the short side between them",
       narrowWell,
       {{0, 0.4}, {4, 0.5}},
       "(0.4,3,0)-(0.4,0,0)-(4,0,0)-(4,6.3,0)-(0.5,6.3,0)-(0.5,3.3,0)-(0,3.3,0)-(0,3,0)-(0.4,3,0) 1 2 3 4 5 506 6 601"},
      {"a narrow edge beside a riser stays, though the next side is nearer",
       staggered,
       {{0, 0.4}, {4, 0.5}},
       "(0.4,3,0)-(0.4,0,0)-(4,0,0)-(4,6.1,0)-(1.5,6.1,0)-(1.5,3.1,0)-(0,3.1,0)-(0,3,0)-(0.4,3,0) 1 2 3 4 5 6 7 701"},
      {"a line joins two risers that have passed the side between them",
       jog,
       {{0, 0.55}, {2, 0.7}},
       "(0.35,6,0)-(0.35,3.1,0)-(0.7,3,0)-(0.7,0,0)-(4,0,0)-(4,6,0)-(0.35,6,0) 1 10203 3 4 5 6"},
      {"a riser ends at the post that stands in its way",
       post,
       {{0, 1.5}},
       "(1.5,3,0)-(1.5,0.3,0)-(2,0.3,0)-(2,0,0)-(4,0,0)-(4,3,0)-(1.5,3,0) 1 4 5 6 7 8"},
      {"nothing is left", stepped, {{0, 4.5}}, "none"},
  };
  for (const auto& c : cases) EXPECT_EQ(moveEdges(std::move(*c.outline.copy()), c.edges), c.expected) << c.what;
}

// The side of a round run begins beside the riser of a landing and parallel to it. Its circle meets the riser feet
// away.
TEST(MovedOutline, AnArcParallelToAnEdgeHasNoCornerWithIt) {
  for (const double hair : {-2e-4, 0., 2e-4}) {
    CurveLoop landing = polyline({{0, 0, 0}, {3, hair, 0}});
    landing.append(levelArc({3, 9.9, 0}, 10, -pi / 2, -pi / 2 + 0.01));
    landing.append(makeOwner<GLine>(landing.last()->getEnd(1), XYZ(3.1, 4, 0)));
    landing.append(makeOwner<GLine>(XYZ(3.1, 4, 0), XYZ()));
    for (int i = 0; i < landing.numCurves(); ++i) landing.getCurve(i)->setId(static_cast<CurveId>(i + 1));
    const std::string moved = moveEdges(std::move(landing), {{0, 0}, {2, 0}});
    EXPECT_TRUE(moved.ends_with(" 1 102 2 3 4")) << moved;
  }
}

// Two flights of a corner may be drawn that far apart.
TEST(MovedOutline, WhereASideOfSomeHairsLeadsDoesNotMatter) {
  for (const double hair : {-3e-4, 0., 3e-4}) {
    const CurveLoop corner = closedPolyline({{0, 3, 0}, {0, 0, 0}, {4, 0, 0}, {4, 3.007, 0}, {hair, 3.007, 0}});
    const std::string moved = moveEdges(std::move(*corner.copy()), {{0, 0.08}});
    EXPECT_TRUE(moved.starts_with("(0.08,3,0)-(0.08,0,0)-(4,0,0)")) << hair << " " << moved;
  }
  // A slanted riser ends a hair before the corner of the side.
  for (const double hair : {4e-5, 6e-4, 1e-3}) {
    const CurveLoop tread = closedPolyline({{-1, 2, 0}, {0, hair, 0}, {0, 0, 0}, {4, 0, 0}, {4, 2, 0}});
    const std::string moved = moveEdges(std::move(*tread.copy()), {{0, 1 / std::sqrt(5)}});
    EXPECT_TRUE(moved.ends_with(" 1 3 4 5")) << hair << " " << moved;
  }
}

// A tread that tapers to a point has one edge between its risers, wherever it lies.
TEST(MovedOutline, TwoRisersMayMeetInAPoint) {
  for (double turn = 0; turn < twoPi; turn += 0.37) {
    std::vector<XYZ> corners{{0, 0, 0}, {3, 0, 0}, {3, 1, 0}};
    for (XYZ& corner : corners) corner = rotatePtAboutAxis(corner, {}, zAxis, turn) + XYZ(71.3, -19.6, 0);
    for (const double inwards : {0., 0.1})
      EXPECT_NE(moveEdges(closedPolyline(corners), {{0, inwards}, {2, 0}}), "none") << turn;
  }
}

// The risers of a landing between flights without a well are one line, but for a hair, and move by different lengths.
TEST(MovedOutline, ALineJoinsRisersThatWereInLine) {
  for (const double hair : {0., 0.0004, -0.0004}) {
    const CurveLoop landing = closedPolyline({{0, 3, 0}, {0, 0, 0}, {4, 0, 0}, {4, 6, 0}, {hair, 6, 0}});
    EXPECT_EQ(moveEdges(std::move(*landing.copy()), {{0, 0.5}, {4, 1}}).substr(0, 10), "(0.5,3,0)-") << hair;
    EXPECT_TRUE(moveEdges(std::move(*landing.copy()), {{0, 0.5}, {4, 1}}).ends_with("1 2 3 4 5 501")) << hair;
  }
}

// Of a block in the corner of a winder: its neighbour's edge ends where the riser does.
TEST(MovedOutline, ARiserThatEndsNextToACornerEndsThere) {
  const CurveLoop block = closedPolyline({{0.5, 0, 0}, {0, 0, 0}, {0, -1, 0}, {3, 1, 0}, {3, 3, 0}});
  EXPECT_EQ(moveEdges(std::move(*block.copy()), {{4, -0.38388}}),
            "(0.0003,0,0)-(0,-1,0)-(3,1,0)-(3,3.5996,0)-(0.0003,0,0) 2 3 4 5");
}

// The riser behind a post is moved past it, and a line joins it to the post. That line turns back on the boundary.
TEST(MovedOutline, AnEdgeThatTurnsBackOnItsNeighbourButForAHairDropsOut) {
  for (const double hair : {0., 1e-7, -1e-6, 1e-5}) {
    CurveLoop box = polyline({{2, 3, 0}, {1, 3 + hair, 0}, {0, 3, 0}, {0, 0, 0}, {2, 0, 0}, {2, 3, 0}});
    for (int i = 0; i < 5; ++i) box.getCurve(i)->setId(static_cast<CurveId>(i + 1));
    EXPECT_EQ(moveEdges(std::move(*box.copy()), {{0, 0}, {2, 1.2}, {4, 0}}),
              "(2,3,0)-(1.2,3,0)-(1.2,0,0)-(2,0,0)-(2,3,0) 1 3 4 5")
        << hair;
  }
}

// Both sides go on in a straight line, as they do from a run to its neighbour.
TEST(MovedOutline, ARiserThatEndsNextToAJointCutsBothSidesAlike) {
  const CurveLoop box = closedPolyline({{0, 3, 0}, {0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {2, 3, 0}, {1, 3, 0}});
  EXPECT_EQ(moveEdges(std::move(*box.copy()), {{0, 0.9996}}),
            "(0.9996,3,0)-(0.9996,0,0)-(2,0,0)-(2,3,0)-(0.9996,3,0) 1 3 4 5");
  EXPECT_EQ(moveEdges(std::move(*box.copy()), {{0, 1.0004}}),
            "(1.0004,3,0)-(1.0004,0,0)-(2,0,0)-(2,3,0)-(1.0004,3,0) 1 3 4 5");
  // The lines that lead on to a moved back riser count as moved.
  EXPECT_EQ(moveEdges(std::move(*box.copy()), {{0, 0.9996}, {2, 0}, {3, 0}, {4, 0}}),
            "(0.9996,3,0)-(0.9996,0,0)-(2,0,0)-(2,3,0)-(0.9996,3,0) 1 3 4 5");
}

// The side of a flight that leads away askew begins beside the corner of the landing; the two have theirs further on.
TEST(MovedOutline, ASideOfSeveralComponentsReachesItsCornerFirst) {
  CurveLoop outline = polyline({{-0.1, 4, 0}, {-0.1, 1, 0}});
  const auto append = [&](const XYZ& from, const XYZ& to) { outline.append(makeOwner<GLine>(from, to)); };
  append({-0.2, 1.02, 0}, {-0.11, 1.002, 0});  // of the flight
  append({0, 1, 0}, {0, 0, 0});                // of the landing
  append({0, 0, 0}, {4, 0, 0});
  append({4, 0, 0}, {4, 4, 0});
  append({4, 4, 0}, {0, 4, 0});
  outline.setIsOpen(false);
  EXPECT_EQ(closeMovedOutline(outline, {true, false, false, false, false, false}, nullptr), ErrCode::ok);
  EXPECT_EQ(show(outline), "(-0.1,4,0)-(-0.1,1,0)-(0,0.98,0)-(0,0,0)-(4,0,0)-(4,4,0)-(-0.1,4,0)");
}

// A round flight may be a little wider or narrower than the edge of the landing on which it begins.
TEST(MovedOutline, ALineJoinsASideToAnArcThatEndsBesideIt) {
  for (const double aside : {-0.2, -0.01, 0.01, 0.2}) {
    CurveLoop outline = polyline({{-0.1, 4, 0}, {-0.1, 0, 0}});
    outline.append(levelArc({0, 10, 0}, 10, -pi / 2 - 0.01, -pi / 2));
    const CurveLoop sides = polyline({{0, aside, 0}, {4, aside, 0}, {4, 4, 0}, {-0.1, 4, 0}});
    for (const auto& side : sides.getCurveArray()) outline.appendCopy(*side);
    outline.setIsOpen(false);
    EXPECT_EQ(closeMovedOutline(outline, {true, false, false, false, false}, nullptr), ErrCode::ok);
    const std::string joint = show(polyline({{0, 0, 0}, {0, aside, 0}, {4, aside, 0}}));
    EXPECT_NE(show(outline).find(joint), std::string::npos) << show(outline);
  }
}

// The side of a short flight goes on along the landing, but for the rounding of its ends.
TEST(MovedOutline, ShortSidesInLineMeetWhereTheyEnd) {
  for (const double aside : {-0.0029, 0.0029})
    for (const double slope : {-0.003, -0.0004, 0.0004, 0.003}) {
      CurveLoop outline = polyline({{-0.13, 3, 0}, {-0.13, aside + slope, 0}, {0, aside, 0}});
      outline.append(makeOwner<GLine>(XYZ(), XYZ(0.5, 0, 0)));  // before a rounded corner
      outline.append(levelArc({0.5, 2.5, 0}, 2.5, -pi / 2, 0));
      outline.append(makeOwner<GLine>(XYZ(3, 2.5, 0), XYZ(3, 3, 0)));
      outline.append(makeOwner<GLine>(XYZ(3, 3, 0), XYZ(-0.13, 3, 0)));
      outline.setIsOpen(false);
      EXPECT_EQ(closeMovedOutline(outline, {true, false, false, false, false, false}, nullptr), ErrCode::ok);
      EXPECT_TRUE(show(outline).ends_with(",0)-(0.5,0,0)~(3,2.5,0)-(3,3,0)-(-0.13,3,0)")) << show(outline);
    }
}

// Treads round a post, and one that goes round the fillet of an inner corner.
TEST(MovedOutline, EdgesPassArcs) {
  CurveLoop tread = polyline({{0.1, 0, 0}, {3, 0, 0}});
  tread.append(levelArc({}, 3, 0, pi / 4));
  tread.append(makeOwner<GLine>(XYZ(3, 3, 0) / std::sqrt(2), XYZ(0.1, 0.1, 0) / std::sqrt(2)));
  tread.append(levelArc({}, 0.1, pi / 4, 0));
  for (int i = 0; i < 4; ++i) tread.getCurve(i)->setId(static_cast<CurveId>(i + 1));
  EXPECT_EQ(moveEdges(std::move(*tread.copy()), {{0, 0.05}}),
            "(0.0866,0.05,0)-(2.9996,0.05,0)~(2.1213,2.1213,0)-(0.0707,0.0707,0)~(0.0866,0.05,0) 1 2 3 4");
  EXPECT_EQ(moveEdges(std::move(*tread.copy()), {{0, 0.2}}),
            "(0.2,0.2,0)-(2.9933,0.2,0)~(2.1213,2.1213,0)-(0.2,0.2,0) 1 2 3");

  CurveLoop corner = polyline({{-1, 0, 0}, {-1, -3, 0}, {3, -3, 0}, {3, 2, 0}, {0.5, 2, 0}, {0.5, 0.5, 0}});
  corner.append(levelArc({0, 0.5, 0}, 0.5, 0, -pi / 2));
  corner.append(makeOwner<GLine>(XYZ(), XYZ(-1, 0, 0)));
  for (int i = 0; i < corner.numCurves(); ++i) corner.getCurve(i)->setId(static_cast<CurveId>(i + 1));
  EXPECT_EQ(moveEdges(std::move(*corner.copy()), {{0, 1.3}}),
            "(0.3,0.1,0)-(0.3,-3,0)-(3,-3,0)-(3,2,0)-(0.5,2,0)-(0.5,0.5,0)~(0.3,0.1,0) 1 2 3 4 5 6");
  EXPECT_EQ(moveEdges(std::move(*corner.copy()), {{0, 0.9997}}),
            "(-0.0003,0,0)-(-0.0003,-3,0)-(3,-3,0)-(3,2,0)-(0.5,2,0)-(0.5,0.5,0)~(-0.0003,0,0) 1 2 3 4 5 6");
}

// As the riser that is in line with the side before a rounded inner corner.
TEST(MovedOutline, AnEdgeThatWasTangentToAnArcMeetsItOnceMoved) {
  const Owner<GArc> corner = levelArc({0.5, 0, 0}, 0.5, pi, 1.5 * pi);
  const std::array<const GCurve*, 1> side{corner.get()};
  const SideMeeting meeting = meetSide(GLine({0.1, -3, 0}, {0.1, 0, 0}), 1, side, 0);
  EXPECT_FALSE(meeting.isApart);
  EXPECT_NEAR(vecDist(corner->evaluate(meeting.onSide), {0.1, -0.3, 0}), 0, 1e-9);
}

}  // namespace
