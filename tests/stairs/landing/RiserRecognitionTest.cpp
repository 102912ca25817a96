#include "stairs/landing/LandingRiserRecognition.h"

#include <gtest/gtest.h>

#include "fixtures/Loops.h"
#include "stairs/landing/RunIds.h"

namespace {

JoinedRiser riser(ElementId run, const XYZ& start, const XYZ& end) { return {run, owned(polyline({start, end}))}; }

template <class... Riser>
Arr<JoinedRiser> all(Riser... riser) {
  Arr<JoinedRiser> risers;
  (risers.append(std::move(riser)), ...);
  return risers;
}

// Each curve as "raw curve.piece", with the runs' ranges: "1.0 2 3.0 4; 1: 0-0 2: 2-2".
std::string split(const CurveLoop& raw, const Arr<JoinedRiser>& risers, bool flip = false) {
  const SplitLandingBoundary result = splitLandingBoundary(
      raw, risers, flip, [](const GCurve& curve, int piece) { return 10 * curve.getId() + (piece + 1); });
  std::string text;
  for (const auto& curve : result.boundary->getCurveArray()) {
    const CurveId tag = curve->getId();
    text += std::to_string(tag / 10) + (tag % 10 ? "." + std::to_string(tag % 10 - 1) : "") + " ";
  }
  for (const auto& [run, range] : result.risers)
    text += "| " + std::to_string(run.asInteger64()) + ": " + std::to_string(range.first) + "-" +
            std::to_string(range.second) + " ";
  text.pop_back();
  EXPECT_FALSE(result.boundary->isOpen());
  EXPECT_TRUE(result.boundary->isContinuousWithinTolerance());
  return text;
}

// South, east, north and west edge: 1 to 4.
CurveLoop rectangle() { return closedPolyline({{0, 0, 0}, {4, 0, 0}, {4, 2, 0}, {0, 2, 0}}); }

TEST(RiserRecognition, CutsEdgesWhereRisersBeginAndEnd) {
  const struct {
    const char* what;
    double from, to;
    const char* expected;
  } cases[] = {
      {"as wide as the edge", 0, 4, "1.0 2 3 4 | 1: 0-0"},
      {"drawn the other way", 4, 0, "1.0 2 3 4 | 1: 0-0"},
      {"in the middle", 1, 3, "1.0 1.1 1.2 2 3 4 | 1: 1-1"},
      {"from the start", 0, 2, "1.0 1.1 2 3 4 | 1: 0-0"},
      {"all but a hair at the end", 2, 3.998, "1.0 1.1 2 3 4 | 1: 1-1"},
      {"all but a hair at the start", 0.002, 2, "1.1 1.2 2 3 4 | 1: 0-0"},
      {"up to the end", 2, 4, "1.0 1.1 2 3 4 | 1: 1-1"},
      {"what remains is too short for a curve", 0.001, 3, "1.1 1.2 2 3 4 | 1: 0-0"},
      {"wider than the edge", -1, 5, "1.0 2 3 4 | 1: 0-0"},
  };
  for (const auto& [what, from, to, expected] : cases)
    EXPECT_EQ(split(rectangle(), all(riser(lower, {from, 0, 0}, {to, 0, 0}))), expected) << what;
}

TEST(RiserRecognition, GivesEachRunItsRange) {
  EXPECT_EQ(split(rectangle(), all(riser(lower, {0, 0, 0}, {4, 0, 0}), riser(upper, {0, 2, 0}, {4, 2, 0}))),
            "1.0 2 3.0 4 | 1: 0-0 | 2: 2-2");
  EXPECT_EQ(split(rectangle(), all(riser(lower, {0, 5, 0}, {4, 5, 0}))), "1 2 3 4") << "a riser elsewhere";
}

// As where both flights beside a middle wall are widened before one is moved.
TEST(RiserRecognition, KeepsFlightsThatOverlapApart) {
  const CurveLoop outline = closedPolyline({{0, 0, 0}, {2, 0, 0}, {4, 0, 0}, {4, 2, 0}, {0, 2, 0}});
  const std::string expected = "1.0 2.0 2.1 3 4 5 | 1: 0-1 | 2: 2-2";
  EXPECT_EQ(split(outline, all(riser(lower, {-0.1, 0, 0}, {2.1, 0, 0}), riser(upper, {1.9, 0, 0}, {4.1, 0, 0}))),
            expected);
}

TEST(RiserRecognition, ARunIsJoinedAcrossAHair) {
  EXPECT_EQ(split(rectangle(), all(riser(lower, {0, -0.005, 0}, {4, -0.005, 0}))), "1.0 2 3 4 | 1: 0-0");
  EXPECT_EQ(split(rectangle(), all(riser(lower, {0, -0.006, 0}, {4, -0.006, 0}))), "1 2 3 4");
}

// Else their bodies would lie apart, or in each other.
TEST(RiserRecognition, TheLandingEndsOnTheRiserAcrossAHair) {
  const Arr<JoinedRiser> risers = all(riser(lower, {1, -0.004, 0}, {3, -0.002, 0}));
  const SplitLandingBoundary result = splitLandingBoundary(
      rectangle(), risers, false, [](const GCurve& curve, int piece) { return 10 * curve.getId() + piece; });
  const GCurve& side = *result.boundary->getCurve(result.risers.at(lower).first);
  EXPECT_LT(vecDist(side.getEnd(0), {1, -0.004, 0}), almostZero);
  EXPECT_LT(vecDist(side.getEnd(1), {3, -0.002, 0}), almostZero);
  // What is left of the edge beside it goes straight on.
  for (const int i : {0, 2})
    for (const XYZ& end : result.boundary->getCurve(i)->getEnds())
      EXPECT_LT(side.closestPoint(end, true).distance, almostZero) << i;
}

TEST(RiserRecognition, ARoundEdgeEndsWhereItWasDrawnTo) {
  const XYZ corner(4, 0, 0), across(4, 2, 0);
  CurveLoop outline = polyline({across, {0, 2, 0}, {0, 0, 0}, corner});
  outline.append(GArc::create3PntArc(corner, {4.2, 1, 0}, across));
  outline.updateOpenStatus();
  const SplitLandingBoundary result =
      splitLandingBoundary(outline, all(riser(lower, {1, -0.004, 0}, {3, -0.004, 0})), false,
                           [](const GCurve& curve, int) { return curve.getId(); });
  EXPECT_LT(vecDist(result.boundary->last()->getEnd(0), corner), almostZero);
}

TEST(RiserRecognition, TouchingInOnePointIsNoRiser) {
  EXPECT_EQ(split(rectangle(), all(riser(lower, {0, 0, 0}, {0, -3, 0}))), "1 2 3 4");
}

TEST(RiserRecognition, ARiserMayCrossTheStartOfTheBoundary) {
  const CurveLoop raw = closedPolyline({{2, 0, 0}, {4, 0, 0}, {4, 2, 0}, {0, 2, 0}, {0, 0, 0}});
  const Arr<JoinedRiser> risers = all(riser(lower, {0, 0, 0}, {4, 0, 0}));
  EXPECT_EQ(split(raw, risers), "1.0 2 3 4 5.0 | 1: 4-0");
  EXPECT_EQ(split(raw, risers, true), "5.0 4 3 2 1.0 | 1: 4-0") << "mirrored";
}

TEST(RiserRecognition, RangesFollowTheFlippedBoundary) {
  EXPECT_EQ(split(rectangle(), all(riser(lower, {1, 0, 0}, {3, 0, 0})), true), "4 3 2 1.2 1.1 1.0 | 1: 4-4");
}

TEST(RiserRecognition, TheEarlierRunKeepsASharedStretch) {
  EXPECT_EQ(split(rectangle(), all(riser(lower, {0, 0, 0}, {2, 0, 0}), riser(upper, {1, 0, 0}, {4, 0, 0}))),
            "1.0 1.1 2 3 4 | 1: 0-0 | 2: 1-1");
  EXPECT_EQ(split(rectangle(), all(riser(lower, {0, 0, 0}, {4, 0, 0}), riser(upper, {0, 0, 0}, {4, 0, 0}))),
            "1.0 2 3 4 | 1: 0-0");
}
}  // namespace
