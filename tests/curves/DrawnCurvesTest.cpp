#include "curves/DrawnCurves.h"

#include <gtest/gtest.h>

#include "fixtures/Loops.h"

namespace {

TEST(DrawnCurves, AnArcDoesNotBendIntoALine) {
  Owner<GArc> arc = levelArc({}, 10, 0, 0.1);
  const XYZ start = arc->getEnd(0), end = arc->getEnd(1), middle = arc->evaluate(0.5, true);
  bendEnd(*arc, 1, start + (middle - start) * 2);
  EXPECT_TRUE(vecAlmostEqual(arc->getEnd(1), end));
  bendEnd(*arc, 1, end + XYZ(0, 0.01, 0));
  EXPECT_TRUE(vecAlmostEqual(arc->getEnd(1), end + XYZ(0, 0.01, 0)));
}

TEST(DrawnCurves, AreParallelWhenTheyKeepTheirDistance) {
  const GLine flight({0, 0, 0}, {9, 0, 0}), piece({0, 0, 0}, {0.1, 0, 0});
  const struct {
    const char* what;
    const GLine& line;
    XYZ from, to;
    int sense;
  } cases[] = {
      {"exact", flight, {9, 3, 0}, {0, 3, 0}, -1},
      {"rounded", flight, {9, 3.0001, 0}, {18, 3, 0}, 1},
      {"a millimetre in three metres", flight, {9, 3, 0}, {18, 3.003, 0}, 1},
      {"a tenth of an inch", flight, {9, 3, 0}, {18, 3.01, 0}, 0},
      {"short, rounded", piece, {0.1, 0, 0}, {0.2, 0.0003, 0}, 1},
      {"short, a corner", piece, {0.1, 0, 0}, {0.2, 0.002, 0}, 0},
      {"short beside long", flight, {9, 0, 0}, {9.1, 0.0003, 0}, 0},
      {"rising", flight, {9, 0, 0}, {18, 0, 0.01}, 0},
      {"across", flight, {9, 0, 0}, {9, 3, 0}, 0},
      {"without a length", flight, {9, 0, 0}, {9, 0, 0}, 1},
  };
  for (const auto& [what, line, from, to, sense] : cases)
    EXPECT_EQ(findDrawnSense(line, GLine(from, to)), sense) << what;

  const GLine endless = GLine::unbounded({0, 0, 0}, {1, 0, 0});
  EXPECT_EQ(findDrawnSense(endless, GLine::unbounded({0, 3, 0}, {1, 1e-7, 0})), 0);
  EXPECT_EQ(findDrawnSense(endless, GLine({0, 3, 0}, {9, 3.0001, 0})), 1);
}

TEST(DrawnCurves, GoStraightOnInPlanWhateverTheirSlopes) {
  const GLine rising({0, 0, 0}, {9, 0, 5}), upright({9, 0, 5}, {9, 0, 6});
  EXPECT_EQ(findDrawnSenseAtJoint(rising, GLine({9, 0, 5}, {12, 0.0001, 5})), 1);
  EXPECT_EQ(findDrawnSenseAtJoint(rising, GLine({9, 0, 5}, {0, 0.0001, 10})), -1);
  EXPECT_EQ(findDrawnSenseAtJoint(rising, *levelArc({9, 3, 5}, 3, -pi / 2, 0)), 1);
  EXPECT_EQ(findDrawnSenseAtJoint(rising, GLine({9, 0, 5}, {9, 3, 5})), 0);
  EXPECT_EQ(findDrawnSenseAtJoint(rising, upright), 0);
}

// A line in pieces, with ends in whole millimetres, or the chords of a curve.
TEST(DrawnCurves, GoStraightOnInShortPieces) {
  const struct {
    double length, aside;
    int sense;
  } cases[] = {{1.6, 0.0033, 1}, {0.6, 0.0033, 1}, {0.3, 0.0033, 0}, {1.6, 0.014, 0}};
  for (const auto& [length, aside, sense] : cases)
    EXPECT_EQ(findDrawnSenseAtJoint(GLine({}, {length, aside, 0}), GLine({length, aside, 0}, {2 * length, 0, 0})),
              sense)
        << length;
}

TEST(DrawnCurves, MeetOnlyInTrueCorners) {
  const GLine flight({0, 0, 0}, {9, 0, 0});
  const auto cornerOf = [&](const GCurve& other) {
    const auto corner = findDrawnCorner(flight, other, {9, 0, 0});
    EXPECT_EQ(corner.has_value(), findDrawnCornerInPlan(flight, other, {9, 0, 0}).has_value());
    return corner ? show(corner->point) : "none";
  };
  EXPECT_EQ(cornerOf(GLine({9, 3.0001, 0}, {0, 3, 0})), "none");
  EXPECT_EQ(cornerOf(GLine({9, 0.0001, 0}, {18, 0, 0})), "none");
  EXPECT_EQ(cornerOf(GLine({10, 1, 0}, {10, 9, 0})), "(10,0,0)");
  EXPECT_EQ(cornerOf(*levelArc({9, 3, 0}, 4, -pi / 2, 0)), "(11.6458,0,0)");

  const auto arc = levelArc({0, 0, 0}, 5, 0, 1);
  EXPECT_FALSE(findDrawnCorner(*arc, *levelArc({0.0001, 0, 0}, 5.0001, 1, 2), arc->getEnd(1)));
}

// In whole millimetres the centres of short arcs lie decimetres apart.
TEST(DrawnCurves, LieOnOneCircleByTheirPoints) {
  const auto draw = [](double radius, double from, double to) {
    const auto at = [&](double angle) {
      const XYZ point = XYZ(std::cos(angle), std::sin(angle), 0) * radius;
      return XYZ(std::round(point.x), std::round(point.y), 0) / 304.8;
    };
    return GArc::create3PntArc(at(from), at((from + to) / 2), at(to));
  };
  for (const double radius : {600., 2350., 6000.})
    for (const double start : {0.1, 1., 2.3, 4., 5.5})
      for (const double turn : {std::sqrt(40 / radius), 1., 3.}) {
        SCOPED_TRACE(std::to_string(radius) + " " + std::to_string(start) + " " + std::to_string(turn));
        const Owner<GArc> arc = draw(radius, start, start + turn);
        Owner<GArc> next = draw(radius, start + turn, start + 1.5 * turn);
        EXPECT_TRUE(lieOnOneDrawnCarrier(*arc, *next));
        EXPECT_FALSE(findDrawnCorner(*arc, *next, arc->getEnd(1)));
        EXPECT_FALSE(lieOnOneDrawnCarrier(*arc, *draw(radius + 10, start, start + turn)));
        EXPECT_FALSE(lieOnOneDrawnCarrier(*arc, *draw(radius * 0.8, start + turn, start + 2 * turn)));
        next->move({0, 0, 0.1});
        EXPECT_FALSE(lieOnOneDrawnCarrier(*arc, *next));
      }
}

TEST(DrawnCurves, MeetWhereOneEndsAHairFromTheOther) {
  const GLine wall({0, 0, 0}, {9, 0, 0});
  const struct {
    XYZ from, to;
    const char* meeting;
  } cases[] = {
      {{3, 0.001, 0}, {3, 4, 0}, "(3,0,0)"}, {{9.001, 0.001, 0}, {9.001, 4, 0}, "(9,0,0)"},
      {{3, 0.1, 0}, {3, 4, 0}, ""},          {{9.001, 0, 0}, {12, 0, 0}, "(9,0,0)"},
      {{9.1, 0, 0}, {12, 0, 0}, ""},         {{5, 0.001, 0}, {12, 0, 0}, "overlap"},
      {{0, 3, 0}, {9, 3.0001, 0}, ""},
  };
  for (const auto& [from, to, expected] : cases) {
    const CurveMeetings meetings = findDrawnMeetings(wall, GLine(from, to));
    std::string text = meetings.relation == CurveRelation::Overlap ? "overlap" : "";
    for (const XYZ& point : meetings.points) text += show(point);
    EXPECT_EQ(text, expected) << show(from) << show(to);
  }
}

TEST(DrawnCurves, OverlapBesideEachOther) {
  const GLine edge({7, -1.5, 0}, {7, 1.5, 0});
  const auto overlapOf = [&](const XYZ& from, const XYZ& to) {
    const std::vector<CurveOverlap> overlaps = findDrawnOverlaps(edge, GLine(from, to), drawingTolerance, true);
    return overlaps.empty() ? "none"
                            : show(XYZ{overlaps[0].onA.start, overlaps[0].onA.end, 0}) +
                                  show(XYZ{overlaps[0].onB.start, overlaps[0].onB.end, 0});
  };
  EXPECT_EQ(overlapOf({7.0001, 1.5, 0}, {7, -1.4999, 0}), "(0,1,0)(0,1,0)");
  EXPECT_EQ(overlapOf({7.001, 0, 0}, {7, 3, 0}), "(0.5,1,0)(0,0.5,0)");
  EXPECT_EQ(overlapOf({7, 1.5, 0}, {7.0001, 3, 0}), "none") << "they only touch";
  EXPECT_EQ(overlapOf({7.01, -1.5, 0}, {7.01, 1.5, 0}), "none");
  EXPECT_EQ(overlapOf({7, -1.5, 0}, {7.1, 1.5, 0}), "none");
  const GLine wall({0, 0, 0}, {15, 0, 0});
  EXPECT_EQ(findDrawnOverlaps(wall, GLine({4, 0, 0}, {4.5, 0.0004, 0})).size(), 1u) << "a short one is no more exact";
  EXPECT_EQ(findDrawnOverlaps(wall, GLine({4, 0, 0}, {4.5, 0.004, 0})).size(), 0u) << "it leads aside";
}

}  // namespace
